// A file that only grows: one record after another, each with its length and a checksum. What `append` has returned
// from survives the end of the process, however it comes.
import { appendFileSync, closeSync, existsSync, fchmodSync, ftruncateSync, openSync, readFileSync } from 'node:fs';
import { crc32 } from 'node:zlib';

const HEAD_BYTES = 8;

export class RecordLog {
  /** What stood in the file when it was opened. */
  readonly records: Uint8Array[] = [];
  readonly #file: number;
  #length = 0;
  #closed = false;

  constructor(path: string) {
    const bytes = existsSync(path) ? readFileSync(path) : Buffer.alloc(0);
    while (this.#length + HEAD_BYTES <= bytes.length) {
      const start = this.#length + HEAD_BYTES;
      const end = start + bytes.readUInt32BE(this.#length);
      if (end > bytes.length) break;
      const record = bytes.subarray(start, end);
      if (crc32(record) !== bytes.readUInt32BE(this.#length + 4)) {
        throw new Error(`${path} is damaged at byte ${start}. Delete its folder to begin anew.`);
      }
      this.records.push(record);
      this.#length = end;
    }
    this.#file = openSync(path, 'a');
    fchmodSync(this.#file, 0o600); // viewing keys are nobody else's business
    // The process ended while it wrote the last record: nobody has been told about that one.
    ftruncateSync(this.#file, this.#length);
  }

  append(record: Uint8Array): void {
    // By now the system may have given the file's number to another one.
    if (this.#closed) throw new Error('Nothing more is written: the local network has stopped.');
    const head = Buffer.alloc(HEAD_BYTES);
    head.writeUInt32BE(record.length);
    head.writeUInt32BE(crc32(record), 4);
    try {
      appendFileSync(this.#file, Buffer.concat([head, record]));
    } catch (error) {
      ftruncateSync(this.#file, this.#length); // a full disk may have taken a part of it
      throw error;
    }
    this.#length += HEAD_BYTES + record.length;
  }

  close(): void {
    this.#closed = true;
    closeSync(this.#file);
  }
}
