// The wallet's tools: pay many people, merge notes, check a payment proof.
import { useState } from 'react';
import type { WalletStatus } from '../../connection/serviceRecords';
import { activeWalletToken } from '../../connection/walletTokens';
import '../../i18n/en/tools';
import { type MessageKey, useT } from '../../i18n/translate';
import { Badge } from '../../ui/Badge';
import { Choice } from '../../ui/Choice';
import { useRoute } from '../../ui/route';
import { isMerging, useMergeRun } from '../../wallet/mergeRun';
import { usePayRun } from '../../wallet/payRun';
import { VerifyPaymentProof } from '../proofs/VerifyPaymentProof';
import { BatchSend } from './BatchSend';
import { WalletMaintenance } from './WalletMaintenance';
import './WalletTools.css';

const TOOLS = {
  batch: 'walletTools.tabBatch',
  maintenance: 'walletTools.tabMaintenance',
  verify: 'walletTools.tabVerify',
} as const satisfies Record<string, MessageKey>;
type Tool = keyof typeof TOOLS;

interface WalletToolsProps {
  /** Undefined until the wallet service has answered. */
  status: WalletStatus | undefined;
  /** Asks for the status at once. */
  onRefresh: () => void;
}

/** `hasMerged`: how that ended may not have been read. */
const firstTool = (asked: string | null, hasMerged: boolean) =>
  asked === 'maintenance' || (asked !== 'batch' && hasMerged) ? 'maintenance' : 'batch';

export function WalletTools({ status, onRefresh }: WalletToolsProps) {
  const t = useT();
  const { query } = useRoute();
  const token = activeWalletToken() ?? '';
  const isPaying = usePayRun(token)?.running === true;
  const merge = useMergeRun(token);
  // It must stay in sight.
  const underWay = isPaying ? 'batch' : isMerging(merge) ? 'maintenance' : undefined;
  const [tool, setTool] = useState<Tool>(underWay ?? firstTool(query.get('tab'), merge !== undefined));

  function choose(next: Tool): void {
    setTool(next);
    // Only for the next visit: nobody needs to hear of it, and the page stays where it is.
    history.replaceState(null, '', `#/?tab=${next}`);
  }
  return (
    <div className="tools">
      <header className="stack stack-close">
        <p className="label narrow-only">{t('walletTools.eyebrow')}</p>
        <h2 className="title">{t('walletTools.title')}</h2>
        <p className="note">{t('walletTools.intro')}</p>
        {status?.watch_only && <Badge>{t('walletTools.deviceSigned')}</Badge>}
      </header>
      <Choice
        tabs
        label={t('walletTools.eyebrow')}
        options={Object.entries(TOOLS).map(([value, label]) => ({ value: value as Tool, label: t(label) }))}
        value={tool}
        onChange={choose}
        disabled={underWay !== undefined}
      />
      {tool === 'batch' && <BatchSend status={status} onRefresh={onRefresh} />}
      {tool === 'maintenance' && <WalletMaintenance status={status} onRefresh={onRefresh} />}
      {tool === 'verify' && <VerifyPaymentProof />}
    </div>
  );
}
