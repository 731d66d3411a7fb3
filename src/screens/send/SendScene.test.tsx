/*
 * Renders the scene on a test clock, lets seconds pass and checks the captions, times and
 * reassurances that the page then shows.
 */
import { afterEach, expect, test } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { replaceClock } from '../../platform/clock';
import { TestClock } from '../../platform/testClock';
import type { SendProgress, SendStage } from '../../wallet/pipeline';
import { SendScene } from './SendScene';

// Runs after each test, so that one test's clock is not carried into the next.
afterEach(() => replaceClock());

const FIRST: SendProgress = { part: 1, parts: 1, sentTv: 0, totalTv: 5 };

// The estimate is 120 seconds: after 20 there are 100 left, shown as 1m 40s, and after 125 it is
// used up. A warming time of 20 seconds rounds to zero minutes and is shown as one.
test.for<[stage: SendStage, progress: Partial<SendProgress>, seconds: number, says: string[]]>([
  ['proving', {}, 0, ['Building your zero-knowledge proof — nobody will see amount or recipient']],
  ['proving', {}, 20, ['Locating your coins in the chain — this can take a minute or two', '20s · about 1m 40s left', 'Nothing has been sent']],
  ['proving', {}, 125, ['2m 5s · any moment now']],
  ['warming', { note: 'Finishing a merge…' }, 0, ['Finishing a merge…', 'Nothing has been sent']],
  ['warming', { warmingPct: 12.34, warmingEtaSecs: 20 }, 0, ['in the chain · 12.3% · about 1 min left — done once']],
  ['broadcasting', {}, 20, ['Sealed and shielded — broadcasting to the network']],
])('while %s with %o, after %i seconds', async ([stage, progress, seconds, says]) => {
  const time = new TestClock();
  const { host } = await renderPage(<SendScene stage={stage} progress={{ ...FIRST, ...progress }} estimateMs={120_000} />);
  await happen(() => time.pass(seconds * 1_000));
  for (const text of says) expect(host.textContent).toContain(text);
});

// The count must start anew with the stage: the 20 seconds belong to proving, and a fresh count
// below five seconds shows no time.
test('each stage counts its own time, and only before the broadcast is it said that nothing was sent', async () => {
  const time = new TestClock();
  const { host, rerender } = await renderPage(<SendScene stage="proving" />);
  await happen(() => time.pass(20_000));
  await rerender(<SendScene stage="broadcasting" />);
  expect(host.textContent).not.toMatch(/20s|Nothing has been sent/);
});
