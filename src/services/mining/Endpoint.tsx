import Check from 'lucide-react/icons/check';
import Copy from 'lucide-react/icons/copy';
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import { Icon } from '../../ui/Icon';
import '../../ui/Rows.css';
import { useCopied } from '../../ui/useCopied';
import './Endpoint.css';

interface EndpointProps {
  title: string;
  note?: string;
  /** What is copied; none when it is not known. */
  value: string | undefined;
  /** In its place on the screen. */
  short?: string;
}

/** An address for the miner's settings: pressing anywhere copies it. */
export function Endpoint({ title, note, value, short = value }: EndpointProps) {
  const t = useT();
  const { copied, copy } = useCopied(1_400);
  const name = (
    <span>
      {title}
      {note && <small>{note}</small>}
    </span>
  );
  if (!value) {
    return (
      <p className="row endpoint">
        {name}
        <span className="quiet">{t('endpointCard.unavailable')}</span>
      </p>
    );
  }
  return (
    <button type="button" className="row endpoint" onClick={() => void copy(value)}>
      {name}
      <bdi className="code">{short}</bdi>
      <Icon of={copied === undefined ? Copy : Check} />
    </button>
  );
}
