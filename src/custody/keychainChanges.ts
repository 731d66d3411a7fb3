// What is on its way to an iPhone's keychain.
import { settled } from '../platform/settled';

const underWay = new Set<Promise<void>>();

export function follow(change: Promise<unknown>): void {
  const followed = change.then(
    () => {},
    () => {}, // web storage is the record, and the next start copies all of it again
  );
  underWay.add(followed);
  void followed.then(() => underWay.delete(followed));
}

/** The keychain has followed every change. To be awaited before the page is loaded again. */
export async function keychainSettled(): Promise<void> {
  if (underWay.size > 0) await settled([...underWay]);
}
