import { defineConfig } from 'oxlint';

// From the ground up: a folder may import from itself and from those before it, never from those after it.
const folders = [
  'ledger',
  'platform',
  'i18n',
  'ui',
  'connection',
  'custody',
  'stores',
  'engine',
  'wallet',
  'diagnostics',
  'explorer',
  'services',
  'chat',
  'screens',
  'shell',
];
/** The subjects within screens/, in the same order. */
const subjects = [
  'contacts',
  'backup',
  'connect',
  'wallets',
  'proofs',
  'receive',
  'history',
  'send',
  'tools',
  'lock',
  'settings',
  'home',
];

const importsGoUp = [
  ...folders.map((folder) => {
    const closed = folder === 'ledger' ? folders.filter((one) => one !== folder) : after(folders, folder);
    return keepOut(`src/${folder}/**`, closedTo(`src/${folder}/`, [...closed, 'localnet', 'e2e', 'tools']));
  }),
  ...subjects.map((subject) =>
    keepOut(
      `src/screens/${subject}/**`,
      closedTo(`src/screens/${subject}/`, after(subjects, subject), '\\.\\./'),
      closedTo('src/screens/', ['shell', 'localnet', 'e2e', 'tools'], '(\\.\\./){2,}'),
    ),
  ),
];

function after(names, name) {
  return names.slice(names.indexOf(name) + 1);
}

function closedTo(place, names, way = '(\\.\\./)+') {
  return { regex: `^${way}(${names.join('|')})/`, message: `${place} stands above that folder.` };
}

function keepOut(files, ...patterns) {
  return { files: [files], rules: { 'no-restricted-imports': ['error', { patterns }] } };
}

/** Types know the newest browsers only. These calls are missing in Safari 16.4, Firefox 114 or Chrome 111. */
const tooNew = {
  files: ['src/**'],
  rules: {
    'no-restricted-properties': [
      'error',
      { object: 'URL', property: 'canParse', message: 'Use parseUrl.' },
      { object: 'URL', property: 'parse', message: 'Use parseUrl.' },
      { object: 'AbortSignal', property: 'any' },
      { object: 'Intl', property: 'Segmenter' },
    ],
  },
};

/** It must run in the oldest browsers, whose syntax has no `catch` without a name. */
const oldSyntax = { files: ['public/**'], rules: { 'no-unused-vars': ['error', { caughtErrors: 'none' }] } };

export default defineConfig({
  plugins: ['typescript', 'unicorn', 'oxc', 'import', 'react', 'jsx-a11y', 'promise', 'vitest'],
  categories: { correctness: 'error' },
  options: { typeAware: true },
  // Tests may take the real thing from anywhere, the local network included.
  overrides: [...importsGoUp, tooNew, oldSyntax, { files: ['**/*.test.ts', '**/*.test.tsx'], rules: { 'no-restricted-imports': 'off' } }],
  rules: {
    'import/no-cycle': 'error',
    'typescript/switch-exhaustiveness-check': 'error',
    'vitest/no-standalone-expect': 'off',
    // The kit's styles are drawn for plain elements with roles.
    'jsx-a11y/prefer-tag-over-role': 'off',
  },
});
