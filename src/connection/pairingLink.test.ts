/*
 * Runs parsePairingLink over whole and broken links, where one bad field makes it refuse the link
 * entirely, and isPairingLink over schemes alone.
 */
import { expect, test } from 'vitest';
import { isPairingLink, parsePairingLink } from './pairingLink';

/**
 * At 16 characters this is the shortest token accepted, so the row that slices one off (15) must
 * give undefined.
 */
const TOKEN = 'abcdefgh12345678';
const WALLET = 'ABCDEFGH123456789012';

// A network name may have 20 characters; 21 are refused.
test.for([
  [
    `vesh+https://192.168.1.5:8501/x?y=1#token=${TOKEN}&wallet=${WALLET}&net=testnet`,
    { url: 'https://192.168.1.5:8501', accessToken: TOKEN, walletToken: WALLET, network: 'testnet' },
  ],
  [' VESH+HTTP://Home.local#', { url: 'http://home.local', accessToken: '', walletToken: '', network: 'mainnet' }],
  [`vesh+https://a.example#token=${TOKEN.slice(1)}`, undefined],
  [`vesh+https://a.example#wallet=${WALLET}-x`, undefined],
  [`vesh+https://a.example#net=${'a'.repeat(21)}`, undefined],
  ['vesh+https://', undefined],
  ['https://a.example', undefined],
] as const)('reads the pairing link %s', ([text, link]) => {
  expect(parsePairingLink(text)).toEqual(link);
});

test('knows its own links', () => {
  expect(['vesh+http://x', 'vesh://x', 'https://x'].map(isPairingLink)).toEqual([true, false, false]);
});
