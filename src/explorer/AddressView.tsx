import '../i18n/en/pages';
import { useT } from '../i18n/translate';
import { isVeshAddress } from '../stores/paymentText';
import { Pair, Pairs } from '../ui/Pairs';
import { DetailShell } from './DetailShell';

/** An address has no public history. The page says why, and asks nobody. */
export function AddressView({ id }: { id: string }) {
  const t = useT();
  if (!isVeshAddress(id)) return <DetailShell title={t('addressView.title')} id={id} error={t('addressView.invalid')} />;
  return (
    <DetailShell title={t('addressView.title')} id={id} narrow>
      <section className="stack stack-close">
        <h2 className="title">{t('addressView.noPublic')}</h2>
        <p className="quiet">{t('addressView.noPublicNote')}</p>
      </section>
      <Pairs>
        <Pair label={t('addressView.network')}>{t('addressView.mainnet')}</Pair>
        <Pair label={t('addressView.privacy')}>{t('addressView.mandatory')}</Pair>
      </Pairs>
    </DetailShell>
  );
}
