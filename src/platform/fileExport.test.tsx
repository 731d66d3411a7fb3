import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exportOutcomeMessage } from '../i18n/exportOutcome';
import { exportTextFile } from './fileExport';

/** What the user has in the end, by the way it came. */
let got: { shared?: string; copied?: string; downloaded?: string };
beforeEach(() => {
  got = {};
  URL.revokeObjectURL = () => {};
  URL.createObjectURL = (file) => {
    void textOf(file as File).then((text) => (got.downloaded = text));
    return 'blob:file';
  };
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  document.execCommand = () => false;
});
afterEach(() => {
  globalThis.veshPhone = undefined;
  for (const name of ['share', 'canShare', 'clipboard']) Reflect.deleteProperty(navigator, name);
});

async function textOf(file: File): Promise<string> {
  return `${file.name}: ${await file.text()}`;
}

const clipboard = { writeText: async (text: string) => void (got.copied = text) };
const sharing = {
  canShare: () => true,
  share: async ({ files }: ShareData) => void (got.shared = await textOf(files![0]!)),
};
const failing = (name: string) => ({
  ...sharing,
  share: () => Promise.reject(new DOMException('The share sheet was closed.', name)),
});

test.for<{ what: string; inShell?: boolean; can: object; outcome: string; has: object; says: string }>([
  {
    what: 'a web page downloads it, whatever else it can',
    inShell: false,
    can: { ...sharing, clipboard },
    outcome: 'downloaded',
    has: { downloaded: 'a.txt: text' },
    says: 'a.txt saved',
  },
  {
    what: 'a phone shares it',
    can: { ...sharing, clipboard },
    outcome: 'shared',
    has: { shared: 'a.txt: text' },
    says: 'a.txt is ready',
  },
  { what: 'a closed share sheet ends it', can: { ...failing('AbortError'), clipboard }, outcome: 'cancelled', has: {}, says: '' },
  {
    what: 'a share sheet that fails leaves it to the clipboard',
    can: { ...failing('DataError'), clipboard },
    outcome: 'copied',
    has: { copied: 'text' },
    says: 'a.txt copied',
  },
  {
    what: 'with no clipboard either it is downloaded',
    can: {},
    outcome: 'downloaded',
    has: { downloaded: 'a.txt: text' },
    says: 'a.txt saved',
  },
])('$what', async ({ inShell = true, can, outcome, has, says }) => {
  for (const [name, value] of Object.entries(can)) Object.defineProperty(navigator, name, { value, configurable: true });
  if (inShell) {
    globalThis.veshPhone = { isNativePlatform: () => true, getPlatform: () => 'ios', registerPlugin: () => ({}) };
  }
  const given = await exportTextFile('a.txt', 'text/plain', 'text');
  expect(given).toBe(outcome);
  await vi.waitFor(() => expect(got).toEqual(has)); // the download is read
  expect(exportOutcomeMessage(given, 'a.txt')).toContain(says);
});
