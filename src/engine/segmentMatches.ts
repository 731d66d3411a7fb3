// Whether a chain file is the one that the network has signed for.
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import type { Bytes } from '../ledger/bytes';

export async function segment_matches(segment: Bytes, sha256Hex: string, length: bigint): Promise<boolean> {
  if (BigInt(segment.length) !== length) return false;
  const { subtle } = globalThis.crypto; // only pages with https have it
  const digest = subtle ? new Uint8Array(await subtle.digest('SHA-256', segment as BufferSource)) : sha256(segment);
  return bytesToHex(digest) === sha256Hex.toLowerCase();
}
