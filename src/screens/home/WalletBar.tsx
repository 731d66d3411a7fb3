import ChevronDown from 'lucide-react/icons/chevron-down';
import { Suspense, useState } from 'react';
import { useWallets } from '../../connection/walletRegistry';
import { activeWalletToken } from '../../connection/walletTokens';
import '../../i18n/en/start';
import { useT } from '../../i18n/translate';
import { later } from '../../ui/later';
import { Opening } from '../../ui/Opening';
import { Pick } from '../../ui/TopLine';

const WalletSwitcher = later(async () => (await import('../wallets/WalletSwitcher')).WalletSwitcher);

/** Which wallet is open; pressed, it shows the others. */
export function WalletBar() {
  const t = useT();
  const [open, setOpen] = useState(false);
  const label = useWallets().find(({ token }) => token === activeWalletToken())?.label ?? t('walletBar.defaultName');
  return (
    <>
      <Pick icon={ChevronDown} title={label} aria-label={`${t('walletBar.switchWallet')}: ${label}`} onClick={() => setOpen(true)}>
        {label}
      </Pick>
      <Suspense fallback={<Opening />}>{open && <WalletSwitcher onClose={() => setOpen(false)} />}</Suspense>
    </>
  );
}
