import { type LanguageRules, word } from '../catalogRules.ts';

export const rules: LanguageRules = {
  manyIsOther: true,
  invisible: '\u00A0\u202F',
  never: word('tu|ton|ta|tes|toi'),
  accepted: { symbols: ['mining.nodeStarting', 'mining.nodeSyncing'] },
};
