// Reads an answer to its end, however long it is, unless it comes to nothing.
import { TimeLimit } from '../../connection/timeLimit';
import type { Bytes } from '../../ledger/bytes';
import { segment_matches } from '../segmentMatches';
import { readBody, releaseBody } from './bodies';

/** Without another `PROGRESS_BYTES` for so long, a download has come to nothing. */
const STUCK_MS = 30_000;
const PROGRESS_BYTES = 32_768;

export interface Reading {
  /** More bytes than that are refused. */
  most: number;
  stuckMs?: number;
  cache?: RequestCache;
  /** Only a chain file of `most` bytes with this digest counts. */
  sha256?: string;
}

export interface Hears {
  signal?: AbortSignal;
  /** How many bytes have come. */
  onBytes?: (count: number) => void;
}

/** Whoever has used the bytes gives them back: a long scan uses the same memory again and again. */
export interface Downloads {
  download: (url: string, reading: Reading, hears?: Hears) => Promise<Bytes>;
  release: (bytes: Bytes) => void;
}

export const downloadsHere: Downloads = { download, release: releaseBody };

async function download(url: string, { most, stuckMs = STUCK_MS, cache = 'default', sha256 }: Reading, { signal, onBytes }: Hears = {}): Promise<Bytes> {
  // Which blocks a wallet asks for stays out of errors and logs.
  const [place] = url.split('?');
  const limit = new TimeLimit(stuckMs);
  const stop = () => limit.expire();
  signal?.addEventListener('abort', stop);
  try {
    const response = await fetch(url, { cache, credentials: 'omit', signal: limit.signal });
    if (!response.ok) throw new Error(`${response.status} ${place}`);
    let counted = 0;
    const onPart = (count: number) => {
      onBytes?.(count);
      // A trickle that never ends is no progress.
      if (count - counted < PROGRESS_BYTES) return;
      counted = count;
      limit.restart();
    };
    const bytes = await readBody(response, most, onPart, sha256 ? most : 0);
    if (sha256 && !(await segment_matches(bytes, sha256, BigInt(most)))) throw new Error(`${place} does not match the manifest`);
    return bytes;
  } catch (error) {
    const isLate = limit.signal.aborted;
    limit.expire(); // ends what still comes
    throw isLate ? new Error(`timed out: ${place}`, { cause: error }) : error;
  } finally {
    limit.stop();
    signal?.removeEventListener('abort', stop);
  }
}
