import { addTexts } from '../translate';
import texts from './language.json';

addTexts('en', texts);
