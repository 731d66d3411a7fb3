import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import { setAccessTokenFieldShown, useAccessTokenFieldShown } from '../../stores/accessTokenField';
import { Switch } from '../../ui/Switch';

export function AccessTokenSetting() {
  const t = useT();
  return (
    <Switch
      label={t('accessTokenSetting.title')}
      detail={t('accessTokenSetting.detail')}
      checked={useAccessTokenFieldShown()}
      onChange={setAccessTokenFieldShown}
    />
  );
}
