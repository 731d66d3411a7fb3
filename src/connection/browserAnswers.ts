// The wallet that runs in this browser answers what the wallet service would be asked.
import '../i18n/en/modules';
import { t } from '../i18n/translate';
import { fieldsOf } from '../platform/storedValue';
import type { BrowserWallet } from './browserWallet';

const MOST_ROWS = 500;

export async function answerInBrowser(wallet: BrowserWallet, method: string, target: string, body: object = {}): Promise<object> {
  const [path, query] = target.split('?');
  const { fvk_hex: fvkHex, birthday, private_sends: privateSends } = fieldsOf(body);
  const from = Number(birthday) || 0;

  if (path === '/api/status') return wallet.status();
  if (path === '/api/wallet/history') {
    const asked = new URLSearchParams(query);
    return wallet.history(Number(asked.get('limit')) || MOST_ROWS, Number(asked.get('offset')));
  }
  switch (`${method} ${path}`) {
    case 'POST /api/wallet/watch':
      if (typeof fvkHex !== 'string' || !fvkHex) throw new Error('no viewing key');
      return wallet.watch(fvkHex, from);
    case 'POST /api/wallet/settings':
      return wallet.setPrivateSends(Boolean(privateSends));
    case 'POST /api/wallet/rescan':
      return wallet.rescan(from || undefined);
    default:
      throw new Error(t('browserEngine.notInBrowser'));
  }
}
