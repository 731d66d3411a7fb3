import { addTexts } from '../translate';
import texts from './tools.json';

addTexts('en', texts);
