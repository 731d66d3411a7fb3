// Reads the bodies of answers into memory that serves again and again: a long scan reads gigabytes, and browsers take
// their time to clear away what isn't used any more.

type Memory = Uint8Array<ArrayBuffer>;

const USUAL_BYTES = 1 << 20;
const MOST_FREE = 8;

const free: ArrayBuffer[] = [];

/** Gives the memory back: nobody may use these bytes any more. */
export function releaseBody({ buffer }: Uint8Array): void {
  // An answer without a body has none, and whoever got that next could read nothing.
  const isUsual = buffer instanceof ArrayBuffer && buffer.byteLength >= USUAL_BYTES;
  if (isUsual && free.length < MOST_FREE) free.push(buffer);
}

/** Fails when there are more than `most` bytes. `onBytes` hears how many have come; `expected` is how many are to come. */
export async function readBody({ body }: Response, most: number, onBytes: (count: number) => void, expected = 0): Promise<Memory> {
  if (!body) return new Uint8Array();
  const read = readerOf(body);
  let buffer = free.pop() ?? new ArrayBuffer(Math.max(USUAL_BYTES, expected + 1));
  let count = 0;
  for (;;) {
    if (count === buffer.byteLength) buffer = larger(buffer);
    const { part, done } = await read(new Uint8Array(buffer, count));
    buffer = part.buffer;
    count += part.length;
    if (count > most) throw new Error(`more than ${most} bytes`);
    if (done) return new Uint8Array(buffer, 0, count);
    onBytes(count);
  }
}

function larger(buffer: ArrayBuffer): ArrayBuffer {
  const next = new Uint8Array(2 * buffer.byteLength);
  next.set(new Uint8Array(buffer));
  return next.buffer;
}

/** Fills the room it is given, and hands back what came: the memory is the same, its owner another one. */
type Read = (room: Memory) => Promise<{ part: Memory; done: boolean }>;

function readerOf(body: ReadableStream<Uint8Array>): Read {
  try {
    const reader = body.getReader({ mode: 'byob' });
    return async (room) => {
      const { value, done } = await reader.read(room);
      return { part: value ?? new Uint8Array(), done };
    };
  } catch {
    return copyingReader(body);
  }
}

/** For browsers that only give memory of their own. */
function copyingReader(body: ReadableStream<Uint8Array>): Read {
  const reader = body.getReader();
  let rest: Uint8Array = new Uint8Array();
  return async (room) => {
    if (rest.length === 0) {
      const { value, done } = await reader.read();
      if (done) return { part: room.subarray(0, 0), done };
      rest = value;
    }
    const part = room.subarray(0, rest.length);
    part.set(rest.subarray(0, part.length));
    rest = rest.subarray(part.length);
    return { part, done: false };
  };
}
