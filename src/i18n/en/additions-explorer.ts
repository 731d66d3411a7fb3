import { addTexts } from '../translate';
import texts from './additions-explorer.json';

addTexts('en', texts);
