import { addTexts } from '../translate';
import texts from './diagnostics.json';

addTexts('en', texts);
