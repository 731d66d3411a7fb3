// Loads things before they are wanted, and hands them over in order.

/** At most `atOnce` are loaded at the same time. */
export async function* loadAhead<Item, Result>(
  items: Iterable<Item>,
  atOnce: number,
  load: (item: Item) => Promise<Result>,
): AsyncGenerator<Result> {
  const rest = items[Symbol.iterator]();
  const loading: Promise<Result>[] = [];
  for (;;) {
    while (loading.length < atOnce) {
      const { value, done } = rest.next();
      if (done) break;
      loading.push(inTime(load(value)));
    }
    const next = loading.shift();
    if (!next) return;
    yield await next;
  }
}

/** Begins at once, not when somebody first asks. At most `most` wait. */
export function runAhead<Result>(source: AsyncGenerator<Result>, most: number): AsyncGenerator<Result> {
  // A generator answers several calls one after the other.
  const waiting = Array.from({ length: most }, () => inTime(source.next()));
  return (async function* () {
    for (;;) {
      const { value, done } = await waiting.shift()!;
      if (done) return;
      yield value;
      waiting.push(inTime(source.next()));
    }
  })();
}

/** A failure counts when its turn comes; until then nobody listens to it. */
function inTime<Result>(promise: Promise<Result>): Promise<Result> {
  promise.catch(() => {});
  return promise;
}
