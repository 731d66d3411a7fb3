import { useEffect, useState } from 'react';
import '../../i18n/en/app-send';
import { useT } from '../../i18n/translate';
import { coinsText } from '../../ledger/amounts';
import { clock } from '../../platform/clock';
import { BALANCE_MASK, useHideBalances } from '../../stores/hideBalances';
import { Run } from '../../ui/Run';

const LISTED_WITHIN_MS = 30_000;

/** Coins that have arrived are listed a little later. Until then they are still said to arrive. */
export function useArriving(arrivingVesh: number, rows: number): number {
  const [last, setLast] = useState({ coins: 0, rows: 0 });
  if (arrivingVesh > 0 && (arrivingVesh !== last.coins || rows !== last.rows)) setLast({ coins: arrivingVesh, rows });
  const isWaiting = arrivingVesh <= 0 && last.coins > 0;
  useEffect(() => {
    if (!isWaiting) return undefined;
    const end = new AbortController();
    void clock.sleep(LISTED_WITHIN_MS, end.signal).then(() => end.signal.aborted || setLast({ coins: 0, rows: 0 }));
    return () => end.abort();
  }, [isWaiting]);
  if (!isWaiting) return arrivingVesh;
  return rows > last.rows ? 0 : last.coins;
}

export function ArrivingNotice({ coins }: { coins: number }) {
  const t = useT();
  const hidden = useHideBalances();
  return (
    <p className="note history-arriving">
      <Run />
      <span>{t('history.arrivingRow', { amount: hidden ? BALANCE_MASK : coinsText(coins) })}</span>
    </p>
  );
}
