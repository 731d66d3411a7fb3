import { addTexts } from '../translate';
import texts from './additions-engine.json';

addTexts('en', texts);
