import { addTexts } from '../translate';
import texts from './additions.json';

addTexts('en', texts);
