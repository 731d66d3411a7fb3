import type { BrowserTrouble } from '../../connection/serviceRecords';
import '../../i18n/en/additions-engine';
import '../../i18n/en/status';
import { useT } from '../../i18n/translate';
import { Notice } from '../../ui/Notice';

/** What keeps a wallet in this browser from reading the chain. That nobody answers, the status line says. */
export function ScanTrouble({ trouble }: { trouble: BrowserTrouble | undefined }) {
  const t = useT();
  if (!trouble || trouble === 'gateway') return null;
  if (trouble === 'slow') return <Notice tone="warn">{t('status.loadingReason.node_slow')}</Notice>;
  return <Notice tone={trouble === 'unsaved' ? 'warn' : 'bad'}>{t(`scanTrouble.${trouble}`)}</Notice>;
}
