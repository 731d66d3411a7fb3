import { addTexts } from '../translate';
import texts from './app-settings.json';

addTexts('en', texts);
