/** A wallet that leaves this device. */
export interface LeavingWallet {
  token: string;
  /** "" when it was never known. */
  address: string;
  /** "" when the device holds none, or the app is locked. */
  seed: string;
}

type Forget = (wallet: LeavingWallet) => Promise<unknown>;

const forgetters: Forget[] = [];

/**
 * Folders above this one keep databases: scans, chat messages. The shell plugs in how they forget a wallet. What was in
 * web storage is gone by then.
 */
export function plugForget(forget: Forget): void {
  forgetters.push(forget);
}

export const forgetInDatabases = (wallet: LeavingWallet) => forgetters.map(async (forget) => forget(wallet));
