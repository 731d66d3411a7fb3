import '../../i18n/en/app-send';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { useStored } from '../../platform/useStored';
import { Button } from '../../ui/Button';
import { maintenanceEnabled, setMaintenanceEnabled } from '../../wallet/noteMaintenance';

export function AutoConsolidationCard() {
  const t = useT();
  const isOn = useStored(maintenanceEnabled);
  return (
    <div className="stack">
      <p className="note">
        <RichText of="autoConsolidationCard.intro" />
      </p>
      {!isOn && (
        <p className="note">
          <RichText of="autoConsolidationCard.offNote" />
        </p>
      )}
      <Button kind={isOn ? undefined : 'primary'} onClick={() => setMaintenanceEnabled(!isOn)}>
        {t(isOn ? 'autoConsolidationCard.turnOff' : 'autoConsolidationCard.turnOn')}
      </Button>
    </div>
  );
}
