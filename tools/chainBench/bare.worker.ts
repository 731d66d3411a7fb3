// How many key exchanges a second this browser makes on one thread, and nothing else.
import { exchange } from '../../src/ledger/notes';
import { ledgerReady } from '../../src/ledger/bytes';

const SECONDS = 2;

await ledgerReady;
const random = () => crypto.getRandomValues(new Uint8Array(32));
const secret = random();
const keys = Array.from({ length: 500 }, random);
const start = performance.now();
let made = 0;
for (; performance.now() - start < SECONDS * 1_000; made += keys.length) for (const key of keys) exchange(secret, key);
postMessage((made * 1_000) / (performance.now() - start));
