import { addTexts } from '../translate';
import texts from './app-wallet.json';

addTexts('en', texts);
