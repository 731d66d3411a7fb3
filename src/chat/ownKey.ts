// The own public key, as it was last derived: the wallet's home counts direct messages with it, without any cryptography.
import { getStored, removeStored, storeOrRemove } from '../platform/storage';

const KEY = 'vesh_chat_pubkey_v1';

export const chatPubkey = () => getStored(KEY) ?? '';
export const setChatPubkey = (pubkey: string) => storeOrRemove(KEY, pubkey);
export const forgetChatPubkey = () => removeStored(KEY);
