import { encode } from 'uqr';
import { expect, test } from 'vitest';
import { qrSvgDataUrl, renderQrSvg } from './qrSvg';

const TEXT = 'vesh:fsqk235m5kckpqva3a6snqn94hkhektkwya3gchsx';

test('a QR code has a dot for every dark module, and rings in three corners', () => {
  const { size, data } = encode(TEXT, { ecc: 'M', border: 0 });
  const inCorner = (row: number, column: number) =>
    [row, column].every((place) => place < 7 || place >= size - 7) && !(row > 7 && column > 7);
  const dark = data.flatMap((line, row) => line.filter((isDark, column) => isDark && !inCorner(row, column))).length;
  const svg = renderQrSvg(TEXT);
  expect(svg.match(/M/g)).toHaveLength(dark);
  expect(svg.match(/<circle/g)).toHaveLength(6);
  expect(svg).toContain('rx="19.8" fill="#fff"');
  expect(atob(qrSvgDataUrl(TEXT).split(',')[1]!)).toBe(svg);
});
