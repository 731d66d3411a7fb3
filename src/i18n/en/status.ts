import { addTexts } from '../translate';
import texts from './status.json';

addTexts('en', texts);
