// What the node tells wallets that scan the chain themselves, as pages and as signed files.
import { createHash } from 'node:crypto';
import type { Bytes } from '../src/ledger/bytes';
import { type Segment, signManifest } from '../src/ledger/chain';
import type { TreeRecord } from '../src/ledger/tree';
import { Refusal, Reply, type Routes } from './http';
import type { Node } from './node';

const PAGE_BLOCKS = 1_000;
const MOST_BUNDLE_BYTES = 256_000;

export function gatewayRoutes(node: Node): Routes {
  return {
    'GET /tip': () => ({ virtual_daa_score: node.tip }),

    'GET /tree': ({ query }) => {
      const block = query.get('block');
      const daa = block === null ? node.lastBelow(numberOf(query, 'below')) : node.scoreOf(block.toLowerCase());
      if (daa === undefined || daa > node.shown) throw new Refusal(404, 'There is no such block.');
      return node.record(daa);
    },

    'GET /blocks': ({ query }) => {
      const after = query.get('after')?.toLowerCase() ?? '';
      if (!/^[0-9a-f]{64}$/.test(after)) throw new Refusal(400, '"after" must be the hash of a block.');
      const limit = Math.min(numberOf(query, 'limit', PAGE_BLOCKS), PAGE_BLOCKS);
      return new Reply(node.pageAfter(after, limit), 'application/octet-stream');
    },

    'GET /mempool': () => new Reply(node.waitingText, 'application/json'),

    // Wallets show this text as it is.
    'POST /submit': ({ body }) => {
      try {
        if (body.length > MOST_BUNDLE_BYTES) throw new Error('rejected transaction: too long');
        return { txid: node.submit(body) };
      } catch (error) {
        return new Reply((error as Error).message, 'text/plain', {}, 409);
      }
    },
  };
}

/** The newest blocks, as many as so many files hold, are left to the gateway. */
const FILES_LEFT_OUT = 10;

/** The older blocks in files of `fileBlocks` that any host could serve. */
export function mirrorRoutes(node: Node, networkSecret: Bytes, fileBlocks: number): Routes {
  const segments: Segment[] = [];
  const fileOf = (index: number) => node.fileOf(index * fileBlocks + 1, (index + 1) * fileBlocks);

  function withNewest(): Segment[] {
    while (segments.length > 0 && node.scoreOf(segments.at(-1)!.to.block) === undefined) segments.pop(); // taken back
    while ((segments.length + 1 + FILES_LEFT_OUT) * fileBlocks <= node.tip) {
      const index = segments.length;
      const bytes = fileOf(index);
      const ends = [index, index + 1].map((end) => node.record(end * fileBlocks)) as [TreeRecord, TreeRecord];
      const sha256 = createHash('sha256').update(bytes).digest('hex');
      segments.push({ index, file: `${index}.chain`, sha256, bytes: bytes.length, from: ends[0], to: ends[1] });
    }
    return segments;
  }

  return {
    'GET /manifest-v2.json': () => new Reply(signManifest(withNewest(), networkSecret), 'text/plain'),
    'GET /*': ({ rest }) => {
      const segment = withNewest().find(({ file }) => file === rest);
      if (!segment) throw new Refusal(404, 'There is no such chain file.');
      return new Reply(fileOf(segment.index), 'application/octet-stream');
    },
  };
}

function numberOf(query: URLSearchParams, name: string, fallback?: number): number {
  const text = query.get(name) ?? fallback;
  const value = /^\d{1,15}$/.test(String(text)) ? Number(text) : undefined;
  if (value === undefined) throw new Refusal(400, `"${name}" must be a whole number.`);
  return value;
}
