import { addTexts } from '../translate';
import texts from './chat.json';

addTexts('en', texts);
