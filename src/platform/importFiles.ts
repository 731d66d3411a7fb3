// What the built app does for each `import()`; the build puts it in the place of Vite's own helper. A browser never asks
// again for a module that it could not fetch once. So the files are fetched before, and a part of the app that was first
// wanted without a network opens as soon as there is one.

const fetched = new Map<string, Promise<unknown>>();

export async function __vitePreload<Module>(load: () => Promise<Module>, files: readonly string[] = []): Promise<Module> {
  await Promise.all(files.map((file) => fetchOnce(`/${file}`)));
  return load();
}

async function fetchOnce(url: string): Promise<void> {
  // The entry page names its own.
  if (!fetched.has(url) && document.querySelector(`[src="${url}"], [href="${url}"]`)) return;
  if (!fetched.has(url)) fetched.set(url, url.endsWith('.css') ? addStyles(url) : fetchScript(url));
  try {
    await fetched.get(url);
  } catch {
    fetched.delete(url);
    throw new DOMException(`Failed to fetch dynamically imported module: ${url}`, 'NetworkError');
  }
}

/** Into the browser's cache. What the server no longer has is left to the import, and so is what a shell brings along. */
async function fetchScript(url: string): Promise<void> {
  if (location.protocol.startsWith('http')) await (await fetch(url)).arrayBuffer();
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
