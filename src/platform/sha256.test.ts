import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { sha256Hex } from './sha256';

// 55 and 56 bytes: the length still fits into the last block, or no longer does.
test.for(['', 'abc', 'ü'.repeat(3), ...[55, 56, 63, 64, 1_000].map((length) => 'a'.repeat(length))])('the hash of "%s"', (text) => {
  expect(sha256Hex(text)).toBe(createHash('sha256').update(text).digest('hex'));
});
