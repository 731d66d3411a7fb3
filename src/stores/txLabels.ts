// What the user wrote beside transactions. It never leaves this device.
import { useSyncExternalStore } from 'react';
import { walletKey } from '../connection/walletTokens';
import '../i18n/en/app-send';
import { t } from '../i18n/translate';
import { getStored, mustStore, removeStored } from '../platform/storage';
import { fieldsOf, storedValue } from '../platform/storedValue';

/** By txid in small letters. */
export type TxLabels = ReadonlyMap<string, string>;

/** Characters. */
export const TX_LABEL_MAX = 160;

/** Once held the labels of all wallets. */
const OLD_KEY = 'vesh_tx_labels_v1';
const labelsKey = () => walletKey('vesh_tx_labels_v1_');

const labels = storedValue<TxLabels>({ key: labelsKey, read: readLabels });
const oldLabels = storedValue<TxLabels | undefined>({
  key: OLD_KEY,
  read: (stored) => (stored === undefined ? undefined : readLabels(stored)),
});

function readLabels(stored: unknown): TxLabels {
  const isLabel = (entry: [string, unknown]): entry is [string, string] => typeof entry[1] === 'string';
  return new Map(Object.entries(fieldsOf(stored)).filter(isLabel));
}

function toText(txLabels: TxLabels): string {
  return JSON.stringify(Object.fromEntries(txLabels));
}

/** Those of the active wallet. The old ones go to the first wallet that asks. */
export function loadTxLabels(): TxLabels {
  const old = oldLabels.get();
  if (!old || getStored(labelsKey()) !== undefined) return labels.get();
  try {
    localStorage.setItem(labelsKey(), toText(old)); // unannounced: screens ask while they are drawn
  } catch {
    return old; // no room to move them, so they are read where they lie
  }
  removeStored(OLD_KEY);
  return labels.get();
}

export function useTxLabels(): TxLabels {
  return useSyncExternalStore(labels.subscribe, loadTxLabels);
}

export function txLabel(txid: string): string {
  return loadTxLabels().get(txid.toLowerCase()) ?? '';
}

export function useTxLabel(txid: string): string {
  useTxLabels();
  return txLabel(txid);
}

/** A blank text deletes the label. Fails when the device cannot keep it. */
export function setTxLabel(txid: string, text: string): void {
  const next = new Map(loadTxLabels());
  const label = Array.from(text.trim()).slice(0, TX_LABEL_MAX).join('');
  if (label) next.set(txid.toLowerCase(), label);
  else next.delete(txid.toLowerCase());
  try {
    mustStore(labelsKey(), toText(next));
  } catch (cause) {
    throw new Error(t('txlabels.saveFailed'), { cause });
  }
}
