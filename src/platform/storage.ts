// Settings on this device. Reading and writing never fail: what web storage refuses lasts until the page is left.

const refused = new Map<string, string>();

export function getStored(key: string): string | undefined {
  try {
    return localStorage.getItem(key) ?? refused.get(key);
  } catch {
    return refused.get(key);
  }
}

export function setStored(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
    refused.delete(key);
  } catch {
    refused.set(key, value);
  }
}

/** Without a text, nothing stays. */
export function storeOrRemove(key: string, text: string | false | undefined): void {
  if (text) setStored(key, text);
  else removeStored(key);
}

export function removeStored(key: string): void {
  refused.delete(key);
  try {
    localStorage.removeItem(key);
  } catch {
    // Storage that refuses this has nothing of ours to keep.
  }
}
