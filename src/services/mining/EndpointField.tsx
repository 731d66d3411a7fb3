import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import { kaspaNodeProfiles, miningNodeProfiles } from '../../stores/profiles';
import { TextField } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';

const PROFILES = { vesh: miningNodeProfiles, kaspa: kaspaNodeProfiles };

interface EndpointFieldProps {
  kind: keyof typeof PROFILES;
  label: string;
  placeholder: string;
  value: string;
  disabled: boolean;
  onChange: (value: string) => void;
}

/** The address of a node, typed or picked from those used before. */
export function EndpointField({ kind, value, disabled, onChange, ...rest }: EndpointFieldProps) {
  const t = useT();
  const saved = PROFILES[kind].load();
  return (
    <div className="stack stack-close">
      <TextField {...rest} code disabled={disabled} value={value} onChange={onChange} hint={<p className="hint">{t('endpointField.hint')}</p>} />
      {saved.length > 0 && (
        <div className="helpers" role="group" aria-label={t('endpointField.saved')}>
          <span className="label">{t('endpointField.saved')}</span>
          {saved.map(({ id, name, address }) => (
            <LinkButton key={id} title={address} disabled={disabled} onClick={() => onChange(address)}>
              {name}
            </LinkButton>
          ))}
        </div>
      )}
    </div>
  );
}
