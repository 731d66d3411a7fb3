/** Of the passphrase that seals the desktop host's vault. */
export const SHORTEST_PASSPHRASE = 8;
