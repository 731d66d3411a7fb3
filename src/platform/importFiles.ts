// What the built app does for each `import()`; the build puts it in the place of Vite's own helper. A browser never asks
// again for a module that it could not fetch once. So the files are fetched before, and a part of the app that was first
// wanted without a network opens as soon as there is one.

const fetched = new Map<string, Promise<boolean>>();

export async function __vitePreload<Module>(load: () => Promise<Module>, files: readonly string[] = []): Promise<Module> {
  await Promise.all(files.map((file) => fetchOnce(`/${file}`)));
  return load();
}

async function fetchOnce(url: string): Promise<void> {
  // The entry page names its own.
  if (!fetched.has(url) && document.querySelector(`[src="${url}"], [href="${url}"]`)) return;
  if (!fetched.has(url)) fetched.set(url, fetchFile(url));
  const isThere = await fetched.get(url)!.catch(() => undefined);
  if (isThere) return;
  fetched.delete(url);
  throw new DOMException(`Failed to fetch dynamically imported module: ${url}`, isThere === false ? 'NotFoundError' : 'NetworkError');
}

/** Into the browser's cache. False: the server no longer has it; some then answer with the start page. */
async function fetchFile(url: string): Promise<boolean> {
  // A shell brings its files along.
  if (location.protocol.startsWith('http')) {
    const answer = await fetch(url);
    await answer.arrayBuffer();
    if (!answer.ok || answer.headers.get('Content-Type')?.includes('text/html')) return false;
  }
  if (url.endsWith('.css')) await addStyles(url);
  return true;
}

function addStyles(url: string): Promise<unknown> {
  const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: url });
  document.head.append(link);
  return new Promise((resolve, reject) => {
    link.onload = resolve;
    link.onerror = (event) => {
      link.remove();
      reject(event);
    };
  });
}
