import { browserWallet } from '../../connection/browserWallet';
import { serviceInUse } from '../../connection/serviceInUse';
import '../../i18n/en/app-shell';
import '../../i18n/en/screens';
import { useT } from '../../i18n/translate';
import { isWatchOnlyWallet } from '../../stores/watchOnly';
import { ConnectionOption } from './ConnectionOption';

interface RunInBrowserOptionProps {
  busy: boolean;
  onStart: () => void;
}

/** The wallet reads the chain itself, on a web page that can. */
export function RunInBrowserOption({ busy, onStart }: RunInBrowserOptionProps) {
  const t = useT();
  const isOn = serviceInUse() === 'browser';
  // It finds its wallet by the key.
  if (!browserWallet()?.canRun() || (isWatchOnlyWallet() && !isOn)) return null;
  return (
    <ConnectionOption
      title={t('runInBrowserOption.title')}
      text={t('runInBrowserOption.desc')}
      tag={t(isOn ? 'connectionButton.on' : 'connectionButton.use')}
      active={isOn}
      disabled={busy}
      onClick={() => !isOn && onStart()}
    />
  );
}
