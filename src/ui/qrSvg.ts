// Draws QR codes with round dots and ringed corners on a white card.
import { encode } from 'uqr';

export interface QrOptions {
  /** Pixels. */
  size?: number;
  /** Modules left free on each side. */
  margin?: number;
  dark?: string;
  bg?: string;
  /** Of a dot, in modules. */
  radius?: number;
}

/** Modules on each side of a corner mark. */
const MARK = 7;

/** Fails only for a text that is too long for a QR code. */
export function renderQrSvg(text: string, options: QrOptions = {}): string {
  const { size = 440, margin = 2, dark = '#000', bg = '#fff', radius = 0.5 } = options;
  const { size: count, data } = encode(text, { ecc: 'M', border: 0 });
  const cell = size / (count + 2 * margin);
  const dot = (cell * Math.max(radius, 0.5)).toFixed(2);
  const across = (cell * Math.max(radius, 0.5) * 2).toFixed(2);
  const middle = (place: number, offset = 0.5) => (place + margin + offset) * cell;

  const isMark = (row: number, column: number) =>
    (row < MARK && (column < MARK || column >= count - MARK)) || (row >= count - MARK && column < MARK);
  const dots = data.flatMap((line, row) =>
    line.map((isDark, column) => {
      if (!isDark || isMark(row, column)) return '';
      const start = `${(middle(column) - Number(dot)).toFixed(2)} ${middle(row).toFixed(2)}`;
      return `M${start}a${dot} ${dot} 0 1 0 ${across} 0a${dot} ${dot} 0 1 0 -${across} 0`;
    }),
  );
  const marks = [
    [0, 0],
    [0, count - MARK],
    [count - MARK, 0],
  ].map(([row = 0, column = 0]) => {
    const centre = `cx="${middle(column, MARK / 2).toFixed(2)}" cy="${middle(row, MARK / 2).toFixed(2)}"`;
    const ring = `r="${(3 * cell).toFixed(2)}" fill="none" stroke="${dark}" stroke-width="${cell.toFixed(2)}"`;
    return `<circle ${centre} ${ring}/><circle ${centre} r="${(1.5 * cell).toFixed(2)}" fill="${dark}"/>`;
  });
  const frame = `width="${size}" height="${size}"`;
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" ${frame} viewBox="0 0 ${size} ${size}">`,
    `<rect ${frame} rx="${(size * 0.045).toFixed(1)}" fill="${bg}"/>`,
    `<path d="${dots.join('')}" fill="${dark}"/>${marks.join('')}</svg>`,
  ].join('');
}

export function qrSvgDataUrl(text: string, options?: QrOptions): string {
  return `data:image/svg+xml;base64,${btoa(renderQrSvg(text, options))}`;
}
