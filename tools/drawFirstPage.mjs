// Prints the page that a device sees which has no wallet yet, as HTML. The build puts it into index.html, so that it
// stands there before any code has run. A process of its own: the app takes the globals of a browser.
//   node tools/drawFirstPage.mjs MODE HOST
import { JSDOM } from 'jsdom';
import { createServer } from 'vite';

const [mode, host] = process.argv.slice(2);
const server = await createServer({
  configFile: false,
  mode,
  logLevel: 'error',
  appType: 'custom',
  server: { middlewareMode: true, hmr: false, ws: false },
  optimizeDeps: { noDiscovery: true, include: [] },
});

const { window } = new JSDOM('<!doctype html><div id="root"></div>', { url: `https://${host}/`, pretendToBeVisual: true });
window.matchMedia = () => ({ matches: false, addEventListener() {}, removeEventListener() {} });
window.scrollTo = () => {};
const { AbortController, AbortSignal, Event } = window; // its elements take no others
for (const name of Object.getOwnPropertyNames(window)) {
  if (!(name in globalThis)) Object.defineProperty(globalThis, name, { configurable: true, writable: true, value: window[name] });
}
Object.assign(globalThis, { window, AbortController, AbortSignal, Event });
// The wallet service knows the chain, and no wallet.
globalThis.fetch = async () => Response.json({ has_wallet: false, address: null, daa_score: 1, chain_len: 1 });

const { drawFirstPage } = await server.ssrLoadModule('/src/shell/firstPage.tsx');
process.stdout.write(await drawFirstPage(window.document.getElementById('root')));
process.exit();
