import { browserWallet } from '../../connection/browserWallet';
import { serviceInUse } from '../../connection/serviceInUse';
import '../../i18n/en/app-shell';
import '../../i18n/en/screens';
import { useT } from '../../i18n/translate';
import { ConnectionOption } from './ConnectionOption';

interface RunInBrowserOptionProps {
  busy: boolean;
  onStart: () => void;
}

/** The wallet reads the chain itself, on a web page that can. */
export function RunInBrowserOption({ busy, onStart }: RunInBrowserOptionProps) {
  const t = useT();
  if (!browserWallet()?.canRun()) return null;
  const isOn = serviceInUse() === 'browser';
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
