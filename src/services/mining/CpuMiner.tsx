import { useState } from 'react';
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import { Button } from '../../ui/Button';
import { TextField } from '../../ui/Field';

const MOST_THREADS = 256;

interface CpuMinerProps {
  running: boolean;
  canStart: boolean;
  onStart: (threads: number) => void;
  onStop: () => void;
}

/** Mines with this computer's own processor, to see that everything works. */
export function CpuMiner({ running, canStart, onStart, onStop }: CpuMinerProps) {
  const t = useT();
  const [typed, setTyped] = useState(() => String(Math.max(1, Math.floor((navigator.hardwareConcurrency || 2) / 2))));
  const threads = Number(typed);
  const isPossible = Number.isInteger(threads) && threads >= 1 && threads <= MOST_THREADS;
  return (
    <details>
      <summary>{t(running ? 'mining.cpuTestMinerRunning' : 'mining.cpuTestMiner')}</summary>
      <div className="stack">
        <p className="note">{t('mining.cpuNote')}</p>
        <TextField label={t('mining.threads')} inputMode="numeric" disabled={running} value={typed} onChange={setTyped} />
        <div className="keys">
          <Button disabled={!running} onClick={onStop}>
            {t('mining.stop')}
          </Button>
          <Button disabled={running || !canStart || !isPossible} onClick={() => onStart(threads)}>
            {t('mining.start')}
          </Button>
        </div>
      </div>
    </details>
  );
}
