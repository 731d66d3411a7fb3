import { addTexts } from '../translate';
import texts from './screens.json';

addTexts('en', texts);
