/*
 * Lists the access settings now in force for the wallet service, the node's RPC and its P2P port,
 * purely from the status passed in. When the wallet has addresses they follow in the given order,
 * and the first is marked as preferred only if there are others to prefer it to.
 */
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import type { SelfHostStatus } from '../../platform/desktopHostMessages';
import { LOCAL_NODE_P2P_PORT } from '../../platform/ports';
import { Pair, Pairs } from '../../ui/Pairs';

/**
 * Must have a key for each value of wallet_access; the const assertion keeps the texts as literal
 * message keys that t accepts.
 */
const SERVICE = {
  device: 'selfHost.thisDeviceOnly',
  lan: 'selfHost.lanAuthenticated',
  wan: 'selfHost.internetProxy',
} as const;

/** Who may reach what, as it is now. */
export function AccessFacts({ status }: { status: SelfHostStatus }) {
  const t = useT();
  // Each address is also the React key of its line, so the list must hold no duplicates.
  const { wallet_access, wallet_access_urls: urls, node_lan_rpc, node_public_p2p } = status;
  return (
    <Pairs>
      <Pair label={t('selfHost.walletService')}>{t(SERVICE[wallet_access])}</Pair>
      <Pair label={t('selfHost.nodeRpc')}>{t(node_lan_rpc ? 'selfHost.trustedLan' : 'selfHost.thisDeviceOnly')}</Pair>
      <Pair label={t('selfHost.nodeP2p')}>
        {node_public_p2p ? t('selfHost.publicTcp', { port: LOCAL_NODE_P2P_PORT }) : t('selfHost.outboundOnly')}
      </Pair>
      {urls.length > 0 && (
        <Pair label={t('selfHost.walletUrls', { count: urls.length })}>
          {urls.map((url, place) => (
            <div key={url}>
              <bdi className="code">{place === 0 && urls.length > 1 ? t('selfHost.urlPreferred', { url }) : url}</bdi>
            </div>
          ))}
        </Pair>
      )}
    </Pairs>
  );
}
