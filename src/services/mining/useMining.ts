/*
 * Joins what the host reports with what the user typed into one mining setup, and offers the
 * actions that work on it. Saved settings are taken over once, when the first config arrives;
 * after that the edits lead, except that a running bridge dictates the mode. The payout address is
 * held apart from the rest: typed text wins over the wallet's own address. Starting hands that
 * combined setup to `startMining` and reports its stages through state.
 */
import { useEffect, useState } from 'react';
import { walletdApi } from '../../connection/endpoints';
import { cachedStatus } from '../../connection/statusCache';
import { friendlyError } from '../../i18n/serverErrors';
import type { MessageKey } from '../../i18n/translate';
import type { ControlConfig, MiningStatus, NodeStatus } from '../../platform/desktopHostMessages';
import { desktopServices } from '../../stores/desktopServices';
import { problemWithAddress } from '../../wallet/ownAddress';
import { useHostReadings } from '../hostReadings';
import { useHostAction } from '../useHostAction';
import { canStartMining, FIRST_SETUP, type MiningSetup, savedSetup } from './miningModel';
import { startMining } from './startMining';

interface MiningReadings {
  config: ControlConfig;
  mining: MiningStatus;
  node: NodeStatus;
}

async function readMining(): Promise<MiningReadings> {
  const { config, miningStatus, nodeStatus } = desktopServices;
  // The three are asked together, and if one fails the whole reading fails, so values from
  // different rounds are not mixed.
  const [now, mining, node] = await Promise.all([config(), miningStatus(), nodeStatus()]);
  return { config: now, mining, node };
}

/** What the mining screen knows and can do. */
export function useMining() {
  const { readings, failure, refresh } = useHostReadings(readMining, 2_000);
  const [setup, setSetup] = useState(FIRST_SETUP);
  const [adopted, setAdopted] = useState(false);
  const { busy, error, run, setError } = useHostAction<'start' | 'stop' | 'cpu'>(refresh);
  const [stage, setStage] = useState<MessageKey>();
  const [hasStarted, setStarted] = useState(false);
  const own = useOwnAddress();
  /** What the user typed stays, however late the wallet's own address comes. */
  const [typedPayout, setTypedPayout] = useState<string>();

  const { config, mining } = readings ?? {};
  // State is set while rendering, which React answers by rendering again at once, so the defaults
  // do not flash up. `adopted` ends the loop and keeps later readings from overwriting edits.
  if (config && !adopted) {
    setAdopted(true);
    setSetup((before) => ({ ...before, ...savedSetup(config) }));
  }
  const runningMode = mining?.bridge_running ? mining.mode : undefined;
  // After the update the two modes are equal, so this does not repeat. While the bridge runs,
  // another choice of mode is set back.
  if (runningMode && runningMode !== setup.mode) setSetup((before) => ({ ...before, mode: runningMode }));
  // `??` and not `||`: a field that the user emptied is '' and stays empty, where `||` would bring
  // the wallet's address back.
  const chosen: MiningSetup = { ...setup, payoutAddress: typedPayout ?? own.address };

  // The payout address is split off because `chosen` replaces the one in `setup`. The rest builds
  // on the setup of this render, so fields that change together belong in one call.
  function change({ payoutAddress, ...changes }: Partial<MiningSetup>): void {
    if (payoutAddress !== undefined) setTypedPayout(payoutAddress);
    setSetup({ ...setup, ...changes });
  }

  async function start(): Promise<void> {
    if (!config || !canStartMining(chosen)) return;
    setTypedPayout(chosen.payoutAddress); // it is what is mined to from now on
    // `hasStarted` is set after `startMining` resolves, so a failed start does not count as one.
    await run('start', async () => {
      await startMining(chosen, config, setStage);
      setStarted(true);
    });
    setStage(undefined);
  }

  // The readings are spread first, so `config`, `mining` and `node` are absent until the first
  // one. A failed reading shows as an error just while there is none to show; later `isStale`
  // tells of it.
  return {
    ...readings,
    setup: chosen,
    change,
    busy,
    stage,
    hasStarted,
    isStale: failure !== '',
    error: error || own.problem || (readings ? '' : failure),
    start,
    stop: () => run('stop', desktopServices.stopMining),
    startCpu: (threads: number) => run('cpu', () => desktopServices.startCpuMiner(threads, chosen.payoutAddress)),
    /** Also while something else is under way: that goes on as it was. */
    async stopCpu(): Promise<void> {
      try {
        // Called outside `run`, so it needs its own refresh and its own error handling.
        await desktopServices.stopCpuMiner();
        await refresh();
      } catch (refusal) {
        setError(friendlyError(refusal));
      }
    },
  };
}

/** Of the active wallet, once it is certain that it is this device's: the service could name a stranger's. */
function useOwnAddress(): { address: string; problem: string } {
  const [own, setOwn] = useState({ address: '', problem: '' });
  useEffect(() => {
    const take = async (address: string | null | undefined) => {
      if (!address) return;
      const problem = await problemWithAddress(address);
      // An address with a problem is not offered; the problem is passed on in its place.
      setOwn({ address: problem ? '' : address, problem });
    };
    const ask = async () => {
      // The cached status fills the field early. The service's answer is awaited after it, so the
      // newer address is the one that remains.
      await take(cachedStatus()?.address);
      await take((await walletdApi.status()).address);
    };
    ask().catch(() => {}); // it can be typed
  }, []);
  return own;
}
