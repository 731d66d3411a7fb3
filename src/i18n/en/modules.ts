import { addTexts } from '../translate';
import texts from './modules.json';

addTexts('en', texts);
