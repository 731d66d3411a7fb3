import { useState } from 'react';
import { walletdApi } from '../../connection/endpoints';
import '../../i18n/en/app-send';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { Button } from '../../ui/Button';
import { ErrorText } from '../../ui/Field';
import { useTask } from '../../ui/useTask';

/** Whether the wallet service leaves the copy out that a payment carries for its sender. */
export function PrivateSendsSetting({ on: reportedOn }: { on: boolean }) {
  const t = useT();
  const [on, setOn] = useState(reportedOn);
  const [lastReported, setLastReported] = useState(reportedOn);
  // Another tab or device may change it, too. A report from before the own change says nothing new.
  if (reportedOn !== lastReported) {
    setLastReported(reportedOn);
    setOn(reportedOn);
  }
  const { busy, error, run } = useTask();

  const change = async () => setOn((await walletdApi.setPrivateSends(!on)).privateSends);

  return (
    <div className="stack">
      <p className="note">
        <RichText of="privateSends.intro" />
      </p>
      <p className="note">
        <RichText of="privateSends.cost" />
      </p>
      {error && <ErrorText>{error}</ErrorText>}
      <Button kind={on ? 'primary' : undefined} busy={busy} onClick={() => void run(change)}>
        {t(on ? 'privateSends.turnOff' : 'privateSends.turnOn')}
      </Button>
    </div>
  );
}
