import { addTexts } from '../translate';
import texts from './pages.json';

addTexts('en', texts);
