import { addTexts } from '../translate';
import texts from './payproof.json';

addTexts('en', texts);
