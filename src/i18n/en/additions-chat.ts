import { addTexts } from '../translate';
import texts from './additions-chat.json';

addTexts('en', texts);
