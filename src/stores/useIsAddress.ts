import { useEffect, useState } from 'react';
import { isAddress } from '../custody/signer';
import type { Network } from '../ledger/keys';
import { isVeshAddress } from './paymentText';

/** Reads the checksum of what looks like an address. Undefined while nobody knows. */
export function useIsAddress(text: string, network: Network): boolean | undefined {
  const [checked, setChecked] = useState<{ text: string; isOne: boolean }>();
  useEffect(() => {
    if (!isVeshAddress(text)) return undefined;
    const changed = new AbortController();
    isAddress(text, network).then(
      (isOne) => changed.signal.aborted || setChecked({ text, isOne }),
      () => {}, // the signer cannot load: it says so when it is to sign
    );
    return () => changed.abort();
  }, [text, network]);
  return checked?.text === text ? checked.isOne : undefined;
}
