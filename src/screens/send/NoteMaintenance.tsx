import { statusNetwork } from '../../connection/answerChecks';
import type { WalletStatus } from '../../connection/serviceRecords';
import { activeWalletToken } from '../../connection/walletTokens';
import { resolveDeviceSeed } from '../../custody/deviceSeeds';
import { useNoteMaintenance } from '../../wallet/noteMaintenance';

interface NoteMaintenanceProps {
  status: WalletStatus;
  /** The user merges notes or pays. */
  busy: boolean;
  onMerged: () => void;
}

/** Draws nothing. It keeps the wallet's notes few while nobody needs them. */
export function NoteMaintenance({ status, busy, onMerged }: NoteMaintenanceProps) {
  const getSeed = () => resolveDeviceSeed(status.address ?? undefined);
  useNoteMaintenance({ status, token: activeWalletToken() ?? 'default', network: statusNetwork(status), busy, getSeed, onMerged });
  return null;
}
