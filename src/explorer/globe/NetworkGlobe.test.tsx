/*
 * Renders the globe in a page under a test clock and follows the line below it through several
 * block lists. Without a drawing context only that line and its button are tested.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { replaceClock } from '../../platform/clock';
import { TestClock } from '../../platform/testClock';
import NetworkGlobe from './NetworkGlobe';

afterEach(() => replaceClock());

test('a new block is told for five seconds, and leads to its page', async () => {
  const time = new TestClock();
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null); // the line works without a drawing
  const went: string[] = [];
  // Builds the element anew from blue scores, newest first, so each rerender passes a fresh list.
  const globe = (...newest: number[]) => {
    const blocks = newest.map((blue) => ({ hash: `h${blue}`, blue, txs: 3 }));
    const props = { nodes: [], labels: [], activeId: undefined, onHover: () => {}, onSelect: () => {} };
    return <NetworkGlobe {...props} blocks={blocks} onNavigate={(path) => went.push(path)} />;
  };
  const { host, rerender } = await renderPage(globe(1_000));
  const line = () => host.querySelector('.globe-read')!;
  expect(line().textContent).toBe(''); // what was there already is no news

  await rerender(globe(1_001, 1_000));
  await happen(() => time.pass(2_000));
  // Newer blocks do not push out the one being told: 1,001 stays for the rest of its time, 2 + 3
  // seconds.
  await rerender(globe(1_003, 1_002, 1_001));
  expect(line().textContent).toBe('⬢ 1,001 · 3 txaccepted block');
  await happen(() => time.pass(3_000));
  expect(line().textContent).toBe('');

  await rerender(globe(1_004));
  await happen(() => line().querySelector('button')!.focus());
  // Four times the usual stay; the focused button keeps the news in place.
  await happen(() => time.pass(20_000));
  await happen(() => line().querySelector('button')!.click()); // it waits for whoever is on it
  expect(went).toEqual(['/blocks/h1004']);
});
