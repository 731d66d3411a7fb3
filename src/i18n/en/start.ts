import { addTexts } from '../translate';
import texts from './start.json';

addTexts('en', texts);
