// Checks the texts of the app: `node tools/checkCatalogs.mjs`, or with languages (`de fr`) only those. With `--frames`
// it prints the texts that are put together of several, to be read by somebody who speaks the language.
import { runnerImport } from 'vite';

const { module } = await runnerImport('./tools/catalogChecks.ts', { configFile: false, logLevel: 'warn' });
const wanted = process.argv.slice(2).filter((word) => !word.startsWith('--'));
const catalogs = module.readCatalogs();
for (const code of wanted.length ? wanted : catalogs.keys()) {
  const texts = catalogs.get(code);
  if (!texts) throw new Error(`There is no src/i18n/locales/${code}.json`);
  if (process.argv.includes('--frames')) {
    console.log(module.framesOf(texts).join('\n'));
    continue;
  }
  const findings = module.checkCatalog(code, texts, catalogs.get('en'));
  for (const { check, key, problem } of findings) console.log(`${code} [${check}] ${key} ${problem}`);
  console.log(`${code}: ${texts.size} texts, ${findings.length} findings`);
  if (findings.length) process.exitCode = 1;
}
