/*
 * Checks how a typed node address is tidied, how the first nodes are chosen and how the exit
 * history is worded. The functions get plain data and give a result, so the cases need no setup
 * and share no state that changes.
 */
import { expect, test } from 'vitest';
import { exitHistoryText, firstNodes, normalizeNodeAddr } from './phoneServiceModel';

// A port outside 1 to 65535, or one that is no number, is replaced by 16110 rather than refused.
// More than two parts between colons mean a bare IPv6 address, so its last group is not taken for
// a port.
test.for([
  { typed: 'grpc://node.example:16110/', node: 'node.example:16110' },
  { typed: ' GRPC://https://node.example/some/path ', node: 'node.example:16110' },
  { typed: 'node.example', node: 'node.example:16110' },
  { typed: 'node.example:', node: 'node.example:16110' },
  { typed: 'node.example:99999', node: 'node.example:16110' },
  { typed: 'node.example:0', node: 'node.example:16110' },
  { typed: 'node.example:8000', node: 'node.example:8000' },
  { typed: '2001:db8::1', node: '[2001:db8::1]:16110' },
  { typed: '[2001:db8::1]', node: '[2001:db8::1]:16110' },
  { typed: '[2001:db8::1]:8000', node: '[2001:db8::1]:8000' },
  { typed: '[2001:db8::1]:http', node: '[2001:db8::1]:16110' },
  { typed: '   ', node: '' },
  { typed: 'http://', node: '' },
])('"$typed" names the node "$node"', ({ typed, node }) => {
  expect(normalizeNodeAddr(typed)).toBe(node);
});

const none = { primary: undefined, backup: undefined };

// In the second row " old:1 " is trimmed, found among the former nodes and gives way to a:1, while
// the stored backup stays. In the third, a:1 becomes the backup, as the first public node that
// differs from the primary.
test.for([
  { what: 'a new device', stored: none, first: { primary: 'a:1', backup: 'b:1' } },
  { what: 'the default of a former release', stored: { primary: ' old:1 ', backup: 'own:1' }, first: { primary: 'a:1', backup: 'own:1' } },
  { what: "the user's own node", stored: { primary: 'own:1', backup: undefined }, first: { primary: 'own:1', backup: 'a:1' } },
])('$what begins with $first', ({ stored, first }) => {
  expect(firstNodes(stored, ['a:1', 'b:1'], ['old:1'])).toEqual(first);
});

test('a deployment without public nodes chooses none', () => {
  expect(firstNodes(none, [], [])).toEqual(none);
});

/**
 * Months count from 0, so 4 is May; 204,800 KB / 1,024 gives the 200MB below.
 */
const exit = { timestamp: Date.UTC(2026, 4, 3, 2, 1), reasonName: 'LOW_MEMORY', rssKb: 204_800, status: 9, description: 'killed' };

test.for([
  { exits: { available: false, exits: [] }, text: 'last-exit history unavailable (needs Android 11+)\n' },
  { exits: { available: false, exits: [], error: 'denied' }, text: 'last-exit history unavailable: denied\n' },
  { exits: { available: true, exits: [] }, text: 'last-exit history: none recorded\n' },
  {
    exits: { available: true, exits: [exit, { ...exit, rssKb: 0, description: '' }] },
    text:
      'how this app ended, most recent first:\n' +
      '  2026-05-03 02:01:00  LOW_MEMORY  rss 200MB  status 9 — killed\n' +
      '  2026-05-03 02:01:00  LOW_MEMORY  rss ?  status 9\n\n',
  },
])('$exits reads $text', ({ exits, text }) => {
  expect(exitHistoryText(exits)).toBe(text);
});
