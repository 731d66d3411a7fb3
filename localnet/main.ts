// `npm start`: runs the local network until it is told to stop.
import { join } from 'node:path';
import { ledgerReady } from '../src/ledger/bytes';
import { readSecret, startNetwork } from './network';

const root = join(import.meta.dirname, '..');
const home = join(root, '.localnet');

await ledgerReady;
const network = await startNetwork({
  folder: process.env.LOCALNET_DATA ?? join(home, 'data'),
  secret: readSecret(join(home, 'network-key')),
  site: process.env.LOCALNET_SITE ?? join(root, 'dist'),
  port: Number(process.env.PORT ?? 8_500),
  ...(process.env.LOCALNET_BLOCKS && { firstBlocks: Number(process.env.LOCALNET_BLOCKS) }),
}).catch((error: Error) => {
  console.error(`\n${error.message}\n`);
  process.exit(1);
});

console.log(`
  Vesh Wallet is ready. Open it

    in a browser                 ${network.browser}
    as it looks on a desktop     ${network.desktop}
    as it looks on Android       ${network.android}
    as it looks on an iPhone     ${network.ios}

  A shop to pay:
    ${network.shop}

  These coins are for trying out the wallet; they are worth nothing. Ctrl+C stops it.
`);

for (const signal of ['SIGINT', 'SIGTERM']) {
  process.once(signal, () => void network.stop().then(() => process.exit(0)));
}
