import { defineConfig } from 'oxlint';

// From the ground up: a folder may import from itself and from those before it, never from those after it.
const folders = [
  'platform',
  'i18n',
  'ui',
  'ledger',
  'connection',
  'custody',
  'stores',
  'engine',
  'wallet',
  'screens',
  'services',
  'explorer',
  'chat',
  'diagnostics',
  'shell',
];

const importsGoUp = folders.map((folder, place) => {
  const closed = folder === 'ledger' ? folders.filter((one) => one !== folder) : folders.slice(place + 1);
  const regex = `^(\\.\\./)+(${[...closed, 'localnet', 'e2e', 'tools'].join('|')})/`;
  const rule = ['error', { patterns: [{ regex, message: `src/${folder}/ stands above that folder.` }] }];
  return { files: [`src/${folder}/**`], rules: { 'no-restricted-imports': rule } };
});

export default defineConfig({
  plugins: ['typescript', 'unicorn', 'oxc', 'import', 'react', 'jsx-a11y', 'promise', 'vitest'],
  categories: { correctness: 'error' },
  options: { typeAware: true },
  // Tests may take the real thing from anywhere, the local network included.
  overrides: [...importsGoUp, { files: ['**/*.test.ts', '**/*.test.tsx'], rules: { 'no-restricted-imports': 'off' } }],
  rules: {
    'import/no-cycle': 'error',
    'typescript/switch-exhaustiveness-check': 'error',
    'vitest/no-standalone-expect': 'off',
    // The kit's styles are drawn for plain elements with roles.
    'jsx-a11y/prefer-tag-over-role': 'off',
  },
});
