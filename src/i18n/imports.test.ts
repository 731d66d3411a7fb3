// English texts load with the code that shows them. A file that forgets to import its texts shows keys, or works only
// as long as another file imports them.
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readEnglishSources } from '../../tools/catalogChecks';

const sources = [...readEnglishSources()].map(([name, texts]) => ({ name, keys: [...texts.keys()] }));

/** The sources whose keys stand in the code, whole ('send.paste') or begun (`signerError.${code}`). */
function sourcesNamedIn(code: string): string[] {
  const named = [...code.matchAll(/(['"`])([a-z]\w*\.[\w.]*)(\1|\$\{)/g)];
  const isNamed = (known: string) =>
    named.some(([, , key = '', end]) =>
      end === '${' ? known.startsWith(key) : known.replace(/_(one|other)$/, '') === key,
    );
  return sources.filter(({ keys }) => keys.some(isNamed)).map(({ name }) => name);
}

const forgottenIn = (code: string) =>
  sourcesNamedIn(code).filter((name) => !new RegExp(`^import '[./]+/(i18n/)?en/${name}';`, 'm').test(code));

test('every file imports the texts that it names', () => {
  const folder = new URL('../', import.meta.url);
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  const files = names.filter((file) => /(?<!\.test)\.tsx?$/.test(file));
  expect(files.length).toBeGreaterThan(50);
  const forgotten = files.flatMap((file) =>
    forgottenIn(readFileSync(new URL(file, folder), 'utf8')).map((name) => `src/${file}: import '…/i18n/en/${name}';`),
  );
  expect(forgotten).toEqual([]);
});

test.for([
  ["t('send.paste')", ['app-send']],
  ['<RichText of="status.aboutHours" />', ['status']],
  ['t(`status.loadingReason.${reason}`)', ['status']],
  ["import '../i18n/en/app-send';\nt('send.paste')", []],
  ["logEvent('send.passed')", []],
] as const)('%s lacks %o', ([code, lacking]) => {
  expect(forgottenIn(code)).toEqual(lacking);
});
