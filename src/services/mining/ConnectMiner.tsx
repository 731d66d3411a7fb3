// Where miners connect: from this computer, from the same network, and from afar.
import { useEffect, useState } from 'react';
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import type { LocalNetworkInfo } from '../../platform/desktopHostMessages';
import { getStored, setStored } from '../../platform/storage';
import { desktopServices } from '../../stores/desktopServices';
import { shortAddress } from '../../stores/paymentText';
import { TextField } from '../../ui/Field';
import { Pair, Pairs } from '../../ui/Pairs';
import { Rows } from '../../ui/Rows';
import { Endpoint } from './Endpoint';
import type { MiningSetup } from './miningModel';
import { cleanStratumHost, stratumUrlFor } from './stratumUrl';

const REMOTE_HOST = 'mining_external_host';

export function ConnectMiner({ setup, running }: { setup: MiningSetup; running: boolean }) {
  const t = useT();
  const { stratumPort: port, payoutAddress } = setup;
  const lanAddresses = useLanAddresses();
  const [remote, setRemote] = useState(() => getStored(REMOTE_HOST) ?? '');
  const host = cleanStratumHost(remote);
  return (
    <div className="stack">
      <section className="stack stack-close">
        <div className="between">
          <h2 className="label">{t('mining.connectTitle')}</h2>
          <p className="label">{running ? t('mining.portOpen', { port }) : t('mining.startFirst')}</p>
        </div>
        <p className="note">{t('mining.connectIntro')}</p>
        <Rows>
          {lanAddresses.map((address, place) => (
            <Endpoint
              key={address}
              title={place === 0 ? t('mining.localNetwork') : t('mining.localNetworkN', { n: place + 1 })}
              note={t(place === 0 && lanAddresses.length > 1 ? 'mining.lanPreferred' : 'mining.lanSameRouter')}
              value={stratumUrlFor(address, port)}
            />
          ))}
          {lanAddresses.length === 0 && <Endpoint title={t('mining.localNetwork')} note={t('mining.lanNotDetected')} value={undefined} />}
          <Endpoint title={t('mining.thisComputer')} note={t('mining.thisComputerNote')} value={stratumUrlFor('127.0.0.1', port)} />
        </Rows>
      </section>
      <div className="stack stack-close">
        <TextField
          label={t('mining.remoteAsic')}
          hint={<p className="hint">{t('mining.remoteNote')}</p>}
          placeholder="miner.example.org"
          code
          value={remote}
          onChange={(text) => {
            setRemote(text);
            setStored(REMOTE_HOST, text);
          }}
        />
        {host && (
          <Rows>
            <Endpoint title={t('mining.remoteAsic')} value={stratumUrlFor(host, port)} />
          </Rows>
        )}
      </div>
      <div>
        <Rows>
          <Endpoint title={t('mining.username')} value={payoutAddress} short={shortAddress(payoutAddress) || t('mining.yourAddress')} />
        </Rows>
        <Pairs>
          <Pair label={t('mining.password')}>
            <bdi className="code">x</bdi>
          </Pair>
        </Pairs>
      </div>
      <p className="note">{t('mining.lanReady', { port })}</p>
    </div>
  );
}

/** Of this computer, the likeliest first. */
function useLanAddresses(): readonly string[] {
  const [addresses, setAddresses] = useState<readonly string[]>([]);
  useEffect(() => {
    desktopServices.localNetworkInfo().then(
      (info) => setAddresses(addressesOf(info)),
      () => {}, // the screen says that none was found
    );
  }, []);
  return addresses;
}

/** Older hosts name one only. */
function addressesOf(info: LocalNetworkInfo): readonly string[] {
  if ('lan_ips' in info && info.lan_ips.length > 0) return info.lan_ips;
  return 'lan_ip' in info && info.lan_ip ? [info.lan_ip] : [];
}
