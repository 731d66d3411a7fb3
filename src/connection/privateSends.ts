// "Anonymous sends" is up to whoever reads the chain for the wallet. From the moment that another one may do so until it has
// agreed, this device remembers that it is on: a copy that a payment leaves on the chain stays there.
import { getStored, removeStored, setStored } from '../platform/storage';
import { cachedStatus } from './statusCache';
import { walletKey } from './walletTokens';

const keyOf = (token?: string) => walletKey('private_sends_', token);

export function rememberPrivateSends(token?: string): void {
  const { private_sends: isOn, address } = cachedStatus(token) ?? {};
  if (isOn && address) setStored(keyOf(token), address);
}

/** Another wallet may have come under this token since. */
export const remembersPrivateSends = (token?: string, address = cachedStatus(token)?.address) =>
  address !== undefined && getStored(keyOf(token)) === address;

export const forgetPrivateSends = (token?: string) => removeStored(keyOf(token));
