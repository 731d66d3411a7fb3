import '../../i18n/en/app-send';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { Button } from '../../ui/Button';
import { maintenanceEnabled, setMaintenanceEnabled } from '../../wallet/noteMaintenance';

/** `onChange`: it was turned on or off, and this wants to be drawn again. */
export function AutoConsolidationCard({ onChange }: { onChange: () => void }) {
  const t = useT();
  const isOn = maintenanceEnabled();
  function change(): void {
    setMaintenanceEnabled(!isOn);
    onChange();
  }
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
      <Button kind={isOn ? undefined : 'primary'} onClick={change}>
        {t(isOn ? 'autoConsolidationCard.turnOff' : 'autoConsolidationCard.turnOn')}
      </Button>
    </div>
  );
}
