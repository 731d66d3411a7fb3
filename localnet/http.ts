// The servers of the local network: routes, bodies, errors, and the trouble that tests ask for.
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { once } from 'node:events';
import type { Duplex } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Trouble } from './control';

export interface Call {
  path: string;
  /** What stands in place of the route's "*". */
  rest: string;
  query: URLSearchParams;
  /** As it came, from the "?" on. */
  search: string;
  headers: IncomingMessage['headers'];
  body: Uint8Array;
  /** When the caller has gone. */
  gone: AbortSignal;
}

/** An answer that is not JSON. */
export class Reply {
  readonly body: string | Uint8Array | AsyncIterable<string>;
  readonly headers: Record<string, string>;
  readonly status: number;

  constructor(body: Reply['body'], type: string, headers: Record<string, string> = {}, status = 200) {
    this.body = body;
    this.headers = { 'Content-Type': type, ...headers };
    this.status = status;
  }
}

/** Answers the caller with an error text, and perhaps more beside it. */
export class Refusal extends Error {
  readonly status: number;
  readonly more: object;

  constructor(status: number, message: string, more: object = {}) {
    super(message);
    this.status = status;
    this.more = more;
  }
}

/** By method and path, such as "GET /health" or "GET /files/*". An object is answered as JSON, nothing with 204. */
export type Routes = Record<string, (call: Call) => unknown>;

/** What answers web sockets, by path. Whoever has opened them ends them: a server that closes would wait for it. */
export type Sockets = Record<string, (request: IncomingMessage, socket: Duplex, head: Buffer) => void>;

export interface Server {
  port: number;
  origin: string;
  close(): Promise<void>;
}

const MOST_BYTES = 1_000_000;
const HOST = '127.0.0.1';
/** For the network's own pages and tests: no other site that the user visits may read or change anything there. */
const PRIVATE = /^\/(?:control|shell)\b/;
/** A foreign site can have its own name lead to this machine, and is then taken for one of the network's pages. */
const OWN_NAMES = [HOST, 'localhost'];

export class Troubles {
  #waiting: (Trouble & Required<Pick<Trouble, 'times' | 'when'>>)[] = [];

  add(trouble: Trouble): void {
    this.#waiting.push({ times: 1, when: 'before', ...trouble });
  }

  clear(): void {
    this.#waiting = [];
  }

  /** What is to happen to this call. */
  take(route: string): Trouble | undefined {
    const trouble = this.#waiting.find((one) => route.includes(one.route));
    if (trouble && (trouble.times -= 1) <= 0) this.#waiting = this.#waiting.filter((one) => one !== trouble);
    return trouble;
  }
}

/** Puts routes under a path. */
export function under(base: string, routes: Routes): Routes {
  return Object.fromEntries(Object.entries(routes).map(([route, answer]) => [route.replace(' ', ` ${base}`), answer]));
}

/** Takes the next free port from `port` on, or fails when it may be no other; 0 for any. */
export async function listen(port: number, routes: Routes, troubles: Troubles, { orNext = true, sockets = {} as Sockets } = {}): Promise<Server> {
  const server = createServer((request, response) => {
    serve(request, response, routes, troubles).catch((error) => {
      if (!response.destroyed) console.error(error); // else the caller has gone
      response.destroy();
    });
  });
  // Only callers end idle connections: one that the server ends just when it is used again fails a request.
  server.keepAliveTimeout = 0;
  server.on('upgrade', (request, socket, head) => {
    const path = request.url!.split('?')[0]!;
    const open = Object.hasOwn(sockets, path) ? sockets[path] : undefined;
    if (open) open(request, socket, head);
    else socket.destroy();
  });
  for (let wanted = port; ; wanted += 1) {
    try {
      await new Promise<void>((done, fail) => {
        server.once('error', fail);
        server.listen(wanted, HOST, () => {
          server.off('error', fail);
          done();
        });
      });
      break;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE' || !orNext || wanted >= port + 100) throw error;
    }
  }
  const taken = (server.address() as AddressInfo).port;
  return {
    port: taken,
    origin: `http://${HOST}:${taken}`,
    close: () =>
      new Promise((done) => {
        server.close(() => done());
        server.closeAllConnections();
      }),
  };
}

async function serve(request: IncomingMessage, response: ServerResponse, routes: Routes, troubles: Troubles): Promise<void> {
  const gone = new AbortController();
  response.on('close', () => gone.abort());
  const [pathname = ''] = request.url!.split('?');
  const search = request.url!.slice(pathname.length);
  if (!PRIVATE.test(pathname)) {
    response.setHeader('Access-Control-Allow-Origin', '*');
    response.setHeader('Access-Control-Allow-Headers', 'X-Wallet-Token, Authorization, Content-Type');
  }
  const route = `${request.method} ${pathname}`;
  const work = async (): Promise<Reply> => {
    if (request.method === 'OPTIONS') return new Reply('', 'text/plain', {}, 204);
    try {
      if (PRIVATE.test(pathname) && !OWN_NAMES.includes(hostnameOf(`http://${request.headers.host}`))) {
        throw new Refusal(403, `Only ${OWN_NAMES.join(' and ')} lead here.`);
      }
      // Any site can post a form here, but not with this type.
      if (PRIVATE.test(pathname) && request.method === 'POST' && request.headers['content-type'] !== 'application/json') {
        throw new Refusal(415, 'This must be JSON.');
      }
      const [answer, rest] = find(routes, route);
      const body = await readBody(request);
      const call = { path: pathname, rest, query: new URLSearchParams(search), search, headers: request.headers, body, gone: gone.signal };
      return replyOf(await answer(call));
    } catch (error) {
      return refuse(error);
    }
  };

  // Whoever asked for trouble must be able to end it.
  const trouble = pathname === '/control' ? undefined : troubles.take(route + search);
  const reply = trouble ? await meet(trouble, work) : await work();
  await send(response, reply, trouble);
}

/** "" for what is no address. */
function hostnameOf(address: string): string {
  return URL.canParse(address) ? new URL(address).hostname : '';
}

/** Whether the page of another host asks. Programs name no origin. */
export function isForeign({ headers: { host, origin } }: Call): boolean {
  if (origin === undefined) return false;
  const [asked, page] = [hostnameOf(`http://${host}`), hostnameOf(origin)];
  return page !== asked && !(OWN_NAMES.includes(page) && OWN_NAMES.includes(asked));
}

function find(routes: Routes, route: string): [Routes[string], rest: string] {
  const exact = Object.hasOwn(routes, route) ? routes[route] : undefined;
  if (exact) return [exact, ''];
  for (const [pattern, answer] of Object.entries(routes)) {
    const start = pattern.endsWith('*') && pattern.slice(0, -1);
    if (start && route.startsWith(start)) return [answer, decode(route.slice(start.length))];
  }
  throw new Refusal(404, 'There is nothing here.');
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    throw new Refusal(400, 'This address is damaged.');
  }
}

async function readBody(request: IncomingMessage): Promise<Uint8Array> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of request as AsyncIterable<Buffer>) {
    length += part.length;
    if (length > MOST_BYTES) throw new Refusal(413, 'This is too long.');
    parts.push(part);
  }
  return Uint8Array.from(Buffer.concat(parts));
}

const json = (body: object, status = 200) => new Reply(JSON.stringify(body), 'application/json', {}, status);

function replyOf(answer: unknown): Reply {
  if (answer instanceof Reply) return answer;
  return answer === undefined ? new Reply('', 'text/plain', {}, 204) : json(answer as object);
}

function refuse(error: unknown): Reply {
  if (error instanceof Refusal) return json({ error: error.message, ...error.more }, error.status);
  if ((error as NodeJS.ErrnoException).code === 'ECONNRESET') return json({ error: 'The caller has gone.' }, 400);
  console.error(error);
  return json({ error: 'The local network has failed. Its terminal says why.' }, 500);
}

async function meet(trouble: Trouble, work: () => Promise<Reply>): Promise<Reply> {
  const { status, body = '', delayMs = 0, cutAfter, when } = trouble;
  const undone = when === 'before' && (status !== undefined || cutAfter !== undefined);
  if (when === 'before') await sleep(delayMs, undefined, { ref: false });
  const reply = undone ? json({}) : await work();
  if (when === 'after') await sleep(delayMs, undefined, { ref: false });

  if (status !== undefined) return typeof body === 'string' ? new Reply(body, 'text/html', {}, status) : json(body, status);
  const isJson = reply.headers['Content-Type'] === 'application/json';
  if (typeof body === 'string' || typeof reply.body !== 'string' || !isJson) return reply;
  return json({ ...JSON.parse(reply.body), ...body }, reply.status);
}

async function send(response: ServerResponse, { body, headers, status }: Reply, trouble?: Trouble): Promise<void> {
  const { cutAfter, changed, bytesPerSecond, endless } = trouble ?? {};
  if (cutAfter === 0) {
    response.destroy();
    return;
  }
  let whole = typeof body === 'string' ? Buffer.from(body) : body;
  if (changed && whole instanceof Uint8Array) {
    whole = Uint8Array.from(whole); // the answer itself may be needed again
    whole[whole.length >> 1]! ^= 1;
  }
  if (whole instanceof Uint8Array && !bytesPerSecond && !endless) {
    // To be cut off, even a short answer must promise more than comes.
    const promised = cutAfter === undefined ? whole.length : Math.max(whole.length, cutAfter) + 1;
    response.writeHead(status, status === 204 ? {} : { ...headers, 'Content-Length': promised });
    if (cutAfter === undefined) response.end(whole);
    else response.write(whole.subarray(0, cutAfter), () => response.destroy());
    return;
  }
  response.writeHead(status, headers);
  const parts = whole instanceof Uint8Array ? partsOf(whole, bytesPerSecond, endless) : whole;
  const closed = new Promise((done) => response.once('close', done));
  for await (const part of parts) {
    if (!response.write(part)) await Promise.race([once(response, 'drain'), closed]);
    if (response.destroyed) return;
  }
  response.end();
}

async function* partsOf(whole: Uint8Array, bytesPerSecond = Infinity, endless = false): AsyncGenerator<Uint8Array> {
  const [most, pauseMs] = [65_536, 100];
  const step = Math.min(most, Math.ceil((bytesPerSecond * pauseMs) / 1_000));
  for (let at = 0; at < whole.length || endless; at += step) {
    yield at < whole.length ? whole.subarray(at, at + step) : new Uint8Array(step);
    if (step < most) await sleep(pauseMs, undefined, { ref: false });
  }
}

/** The body as a JSON object. */
export function objectOf({ body }: Call): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(body));
    if (typeof value === 'object' && value !== null && !Array.isArray(value)) return value as Record<string, unknown>;
  } catch {
    // said below
  }
  throw new Refusal(400, 'This is not a JSON object.');
}

export function textOf(fields: Record<string, unknown>, name: string): string {
  const value = fields[name];
  if (typeof value !== 'string') throw new Refusal(400, `"${name}" must be a text.`);
  return value;
}

/** A whole number from 0 on. */
export function countOf(fields: Record<string, unknown>, name: string, fallback?: number): number {
  const value = fields[name] ?? fallback;
  if (!Number.isSafeInteger(value) || (value as number) < 0) throw new Refusal(400, `"${name}" must be a whole number.`);
  return value as number;
}

export function troubleOf(fields: Record<string, unknown>): Trouble {
  textOf(fields, 'route');
  for (const name of ['times', 'delayMs', 'cutAfter', 'bytesPerSecond']) countOf(fields, name, 0);
  const { status = 200, body = '', when = 'before' } = fields;
  if (!Number.isInteger(status) || Number(status) < 200 || Number(status) > 599) {
    throw new Refusal(400, '"status" must be a number from 200 to 599.');
  }
  if (body === null || !['string', 'object'].includes(typeof body)) {
    throw new Refusal(400, '"body" must be a text or an object.');
  }
  if (when !== 'before' && when !== 'after') throw new Refusal(400, '"when" must be "before" or "after".');
  return fields as unknown as Trouble;
}

/** Runs what fails for bad input, and answers its complaint. */
export async function orRefuse<Result>(status: number, work: () => Result): Promise<Awaited<Result>> {
  try {
    return await work();
  } catch (error) {
    if (error instanceof Refusal || !(error instanceof Error)) throw error;
    throw new Refusal(status, error.message);
  }
}
