// What the user sees first. The first thing that is still to be done wins.

export interface GateFacts {
  /** An app lock is set up, and it is shut. */
  appLocked: boolean;
  vaultLocked: boolean;
  /** Nobody has said yet how to connect. */
  askNode: boolean;
  /** A view-key link waits for an answer. */
  watchPending: boolean;
}

export type GateStep = 'appLock' | 'vault' | 'firstRun' | 'confirmWatch' | 'app';

export function gateStep({ appLocked, vaultLocked, askNode, watchPending }: GateFacts): GateStep {
  if (appLocked) return 'appLock';
  if (vaultLocked) return 'vault';
  if (askNode) return 'firstRun';
  return watchPending ? 'confirmWatch' : 'app';
}
