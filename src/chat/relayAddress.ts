// Where the relay is, and whether it may be asked at all.
import { allowedByPrivacy } from '../platform/privacyMode';
import { settings } from '../platform/settings';
import { onStoredChange } from '../platform/storage';
import { storedRelay } from './chatSettings';

/** "" when this deployment has no chat. */
export function relayUrl(): string {
  return storedRelay() || settings.chatRelay;
}

/** False in the Tor modes, unless the relay is an onion service: it would see where the user is. */
export function relayReachable(): boolean {
  return relayUrl() !== '' && allowedByPrivacy(relayUrl());
}

/** Hears when Tor is turned on or off, in any tab. Gives the function that ends it. */
export function onTorChange(listener: () => void): () => void {
  return onStoredChange((key) => {
    if (key === null || key === 'wallet_embedded_tor' || key === 'walletd_base') listener();
  });
}
