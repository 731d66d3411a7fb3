// The app: built and compressed, or as a development server gives it.
import { existsSync, readFileSync, statSync } from 'node:fs';
import { extname, join, resolve, sep } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import { type Call, Refusal, Reply, type Routes } from './http';

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};
const COMPRESSED = new Set(['.png', '.woff', '.woff2']);
const compress = promisify(brotliCompress);

/** An address as the build names it, and the true one. */
type Moved = readonly [named: string, truth: string];

/** `site`: a folder, or the URL of a development server. `script`: address of one that the page runs before its own. */
export function siteRoutes(site: string, script?: string, moved: Moved = ['', '']): Routes {
  return site.startsWith('http') ? passOn(site, script, moved) : builtRoutes(site, script, moved);
}

function withTruth(body: Buffer, [named, truth]: Moved): Buffer {
  return named === truth || !body.includes(named) ? body : Buffer.from(body.toString().replaceAll(named, truth));
}

/** Hot reload does not come this way: the page connects to the development server itself. */
function passOn(origin: string, script: string | undefined, moved: Moved): Routes {
  return {
    'GET /*': async ({ path, search, headers }) => {
      const response = await fetch(origin + path + search, { headers: { Accept: headers.accept ?? '*/*' } });
      const type = response.headers.get('Content-Type') ?? 'text/plain';
      const body = withTruth(Buffer.from(await response.arrayBuffer()), moved);
      const isPage = script && path === '/';
      return new Reply(isPage ? withScript(body.toString(), script) : body, type, {}, response.status);
    },
  };
}

function builtRoutes(folder: string, script: string | undefined, moved: Moved): Routes {
  const index = join(folder, 'index.html');
  const read = (file: string) => withTruth(readFileSync(file), moved);
  const packed = new Map<string, Promise<Uint8Array>>();

  /** As small as it gets, like on a real server. It takes half a second, once. */
  function pack(file: string, body: Uint8Array): Promise<Uint8Array> {
    // The app may be built anew meanwhile.
    const version = `${file} ${statSync(file).mtimeMs}`;
    const done = packed.get(version) ?? compress(body, { params: { [constants.BROTLI_PARAM_SIZE_HINT]: body.length } });
    packed.set(version, done);
    return done;
  }
  // What every page needs is ready before somebody opens one.
  for (const [, name] of existsSync(index) ? readFileSync(index, 'utf8').matchAll(/="\/(assets\/[^"]+\.(?:js|css))"/g) : []) {
    const file = join(folder, name!);
    void pack(file, read(file));
  }

  async function answer({ path, rest, headers }: Call): Promise<Reply> {
    const file = resolve(folder, rest || 'index.html');
    const type = TYPES[extname(file)];
    if (!file.startsWith(folder + sep) || !type || !existsSync(file)) throw new Refusal(404, 'There is no such page.');
    const bytes = read(file);
    // As a header it binds the page's workers too.
    const [, policy = ''] = /Content-Security-Policy" content="([^"]+)"/.exec(read(index).toString()) ?? [];
    const body = script && file === index ? Buffer.from(withScript(bytes.toString(), script)) : bytes;
    // Names under /assets/ change with their content.
    const cache = {
      'Cache-Control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
      'Content-Security-Policy': `${policy}; frame-ancestors 'none'`, // browsers heed the second only here
    };
    if (COMPRESSED.has(extname(file)) || !String(headers['accept-encoding']).includes('br')) return new Reply(body, type, cache);
    return new Reply(await pack(file, body), type, { ...cache, 'Content-Encoding': 'br' });
  }
  return { 'GET /*': answer };
}

const withScript = (page: string, script: string) => page.replace('<head>', `<head><script src="${script}"></script>`);

