import { beforeEach, describe, expect, test } from 'vitest';
import { removeStored, setStored } from '../platform/storage';
import { routeOf } from '../ui/route';
import { gateStep } from './gateModel';
import { isCurrent, navEntries, shortcut } from './navModel';
import { screenPath } from './screens';
import { lastSeenVersion, markWhatsNewSeen, shouldShowWhatsNew } from './whatsNewModel';

const nothing = { appLocked: false, vaultLocked: false, askNode: false, watchPending: false };

test.for([
  ['appLock', { appLocked: true, vaultLocked: true, askNode: true, watchPending: true }],
  ['vault', { vaultLocked: true, askNode: true }],
  ['firstRun', { askNode: true, watchPending: true }],
  ['confirmWatch', { watchPending: true }],
  ['app', {}],
] as const)('the gate shows %s first', ([step, facts]) => {
  expect(gateStep({ ...nothing, ...facts })).toBe(step);
});

describe('navigation', () => {
  const paths = (desktop: boolean, exists: (path: string) => boolean = () => true) => navEntries(desktop, exists).map(({ path }) => path);

  test('has its own buttons on a desktop, and none for screens that do not exist', () => {
    expect(paths(true)).toEqual(['/', '/node', '/mine', '/explore', '/services', '/self-host']);
    expect(paths(false)).toEqual(['/', '/explore', '/services', '/settings']);
    expect(paths(false, (path) => path !== '/services')).toEqual(['/', '/explore', '/settings']);
  });

  test.for([
    [{ ctrlKey: true, key: '4' }, '/settings'],
    [{ metaKey: true, key: '1' }, '/'],
    [{ ctrlKey: true, shiftKey: true, key: '1' }, undefined],
    [{ ctrlKey: true, key: '7' }, undefined],
    [{ ctrlKey: true, key: '0' }, undefined],
    [{ key: '1' }, undefined],
  ] as const)('%o leads to %s', ([press, path]) => {
    const none = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false };
    expect(shortcut(navEntries(false, () => true), { ...none, ...press })?.path).toBe(path);
  });

  test('a page of the explorer belongs to it', () => {
    expect([isCurrent('/explore', '/explore/tx/ab'), isCurrent('/', '/explore')]).toEqual([true, false]);
  });

  test('the explorer has pages for single things; other addresses below it lead nowhere', () => {
    const paths = ['/explore/tx/ab', '/explore', '/explore/tx', '/explore/tx/ab/', '/explore/tx/ab/cd'];
    expect(paths.map((path) => screenPath(path) === '/explore')).toEqual([true, true, false, false, false]);
  });

  test.for([
    ['/?tab=tools', '/', 'tools'],
    ['?tab=receive', '/', 'receive'],
    ['/explore/address/vesh:abc', '/explore/address/vesh:abc', null],
  ])('reads the address %s', ([text, path, tab]) => {
    const route = routeOf(text!);
    expect([route.path, route.query.get('tab')]).toEqual([path, tab]);
  });
});

describe("what's new", () => {
  const SEEN = 'app_last_seen_version';
  const LEGACY = 'whatsnew_seen_v1_0_52_rc22_fastsync';
  beforeEach(() => [SEEN, LEGACY].forEach(removeStored));

  test.for<[string, boolean, string, Record<string, string>, boolean]>([
    ['an older release by its old mark', true, '1.0.52-rc29', { [LEGACY]: '1' }, true],
    ['no release at all', true, '1.0.52-rc29', {}, true],
    ['this notice', true, '1.0.52-rc29', { [SEEN]: '1.0.52-rc28' }, false],
    ['nothing, in a development build', true, 'dev', {}, false],
    ['nothing, without a wallet', false, '1.0.52-rc29', {}, false],
    ['nothing, in a release before the notice', true, '1.0.52-rc27', {}, false],
  ])('to people who have seen %s', ([, hasWallet, running, stored, shows]) => {
    for (const [key, value] of Object.entries(stored)) setStored(key, value);
    expect(shouldShowWhatsNew(hasWallet, running)).toBe(shows);
    if (shows) markWhatsNewSeen(running);
    expect(lastSeenVersion()).toBe(running);
    expect(shouldShowWhatsNew(hasWallet, running)).toBe(false);
  });
});
