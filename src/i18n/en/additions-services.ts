import { addTexts } from '../translate';
import texts from './additions-services.json';

addTexts('en', texts);
