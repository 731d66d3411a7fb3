// A value in web storage that screens can watch. Storage is asked each time, so that all tabs agree; the text is read
// anew only when it has changed.
import { getStored, onStoredChange, removeStored, setStored } from './storage';

export interface StoredValue<Value> {
  /** The same object until the stored text changes. */
  get: () => Value;
  /** Undefined removes it. */
  set: (value: Value | undefined) => void;
  /** Hears of changes in every tab. Gives the function that ends it. */
  subscribe: (listener: () => void) => () => void;
}

interface Form<Value> {
  /** Some keys end in the token of the wallet that is current at the moment. */
  key: string | (() => string);
  /** Makes a value of whatever the JSON in storage says; of undefined, too, when there is none or it is broken. */
  read: (stored: unknown) => Value;
  write?: (value: Value) => string | undefined;
}

export function storedValue<Value>({ key, read, write = JSON.stringify }: Form<Value>): StoredValue<Value> {
  const currentKey = () => (typeof key === 'string' ? key : key());
  let seen: { text: string | undefined; value: Value } | undefined;

  return {
    get() {
      const text = getStored(currentKey());
      if (!seen || seen.text !== text) seen = { text, value: read(parse(text)) };
      return seen.value;
    },

    set(value) {
      const text = value === undefined ? undefined : write(value);
      if (text === undefined) removeStored(currentKey());
      else setStored(currentKey(), text);
    },

    subscribe: (listener) => onStoredChange((changed) => (changed ?? currentKey()) === currentKey() && listener()),
  };
}

function parse(text: string | undefined): unknown {
  try {
    return text === undefined ? undefined : JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** For reading JSON whose shape nobody guarantees. */
export function listOf(stored: unknown): readonly unknown[] {
  return Array.isArray(stored) ? stored : [];
}

export function fieldsOf(stored: unknown): Readonly<Record<string, unknown>> {
  return typeof stored === 'object' && stored !== null && !Array.isArray(stored) ? { ...stored } : {};
}
