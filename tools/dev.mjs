// `npm run dev`: a development server with hot reload, and the local network in front of it.
import { once } from 'node:events';
import { createServer as createProbe } from 'node:net';
import { createServer } from 'vite';

const port = await freePort();
const server = await createServer({
  mode: 'localnet',
  logLevel: 'warn',
  // Pages come from the network's ports, and must know where to hear of changes.
  server: { host: '127.0.0.1', port, strictPort: true, hmr: { clientPort: port } },
});
await server.listen();
const site = `http://127.0.0.1:${port}`;
console.log(`\n  The kit page: ${site}/kit.html`);

process.env.LOCALNET_SITE = site;
await import('../dist-localnet/main.js');

async function freePort() {
  const probe = createProbe().listen(0, '127.0.0.1');
  await once(probe, 'listening');
  const { port: free } = probe.address();
  probe.close();
  await once(probe, 'close');
  return free;
}
