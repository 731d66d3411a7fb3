import { addTexts } from '../translate';
import texts from './app-shell.json';

addTexts('en', texts);
