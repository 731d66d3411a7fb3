// The web site that an explorer has beside its API: one small page, which the app also shows in a frame.
import { Reply, type Routes, under } from './http';

/** How `.env.localnet` names it. Where the port is taken, pages are served with the true one. */
export const NAMED_SITE = 'http://127.0.0.1:8505';

/** It asks the API at its own host: nobody but this computer finds the network's first port. */
export function explorerSite(api: Routes): Routes {
  return { ...under('/chain', api), 'GET /*': () => new Reply(PAGE, 'text/html; charset=utf-8', { 'Cache-Control': 'no-cache' }) };
}

const PAGE = `<!doctype html>
<html lang="en">
<meta name="viewport" content="width=device-width">
<title>The newest blocks</title>
<style>
  html { color-scheme: dark; background: #050806; color: #a9b2ad; font: 12px/1.4 system-ui, sans-serif; }
  body { display: flex; align-items: center; gap: 14px; height: 100vh; margin: 0; padding: 0 16px; box-sizing: border-box; overflow: hidden; }
  i { flex: none; display: grid; place-items: center; width: 52px; height: 36px; border: 1px solid #66706a; border-radius: 4px; font-style: normal; }
  i:first-child { border-color: #ecf1ee; color: #ecf1ee; }
</style>
<body>
<script>
  async function show() {
    const blocks = await (await fetch('/chain/blocks/recent')).json();
    document.body.replaceChildren(...blocks.map((block) => {
      const box = document.createElement('i');
      box.textContent = block.txCount + ' tx';
      box.title = block.block_hash;
      return box;
    }));
  }
  setInterval(() => document.hidden || show().catch(() => {}), 1000);
  show().catch(() => {});
</script>`;
