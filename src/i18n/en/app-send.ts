import { addTexts } from '../translate';
import texts from './app-send.json';

addTexts('en', texts);
