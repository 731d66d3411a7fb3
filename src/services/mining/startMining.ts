// From "Start mining" to a bridge that takes miners. What was done before a failure stays done.
import '../../i18n/en/pages';
import { type MessageKey, t } from '../../i18n/translate';
import { clock } from '../../platform/clock';
import type { ControlConfig } from '../../platform/desktopHostMessages';
import { desktopServices } from '../../stores/desktopServices';
import { kaspaNodeProfiles, miningNodeProfiles, type ProfileStore } from '../../stores/profiles';
import { type MiningSetup, missingComponents } from './miningModel';

/**
 * With a pause of 500 ms between questions this makes about 40 at most, fewer when the answers
 * themselves take time.
 */
const NODE_ANSWERS_WITHIN_MS = 20_000;
const ASK_AGAIN_MS = 500;

/**
 * Installs, then sees to the VESH node, then starts the bridge; a failing step throws and the
 * later ones do not run. Call it with a setup that passed `canStartMining`, because the port and
 * difficulty are converted here without another check.
 */
export async function startMining(setup: MiningSetup, config: ControlConfig, onStage: (stage: MessageKey) => void): Promise<void> {
  const { mode, payoutAddress, kaspaPayout, veshMode, kaspaMode } = setup;
  const [veshNode, kaspaNode] = [setup.veshNodeAddr.trim(), setup.kaspaNodeAddr.trim()];

  const missing = missingComponents(setup, config);
  let { settings } = config;
  if (missing.vesh || missing.bridge || missing.kaspa) {
    onStage('mining.stageInstalling');
    await desktopServices.install(missing);
    // Read again after installing, so that the node starts with the settings the host has now and
    // not with those from before.
    ({ settings } = await desktopServices.config());
  }

  if (veshMode === 'local') {
    onStage('mining.stageStartingNode');
    await desktopServices.startNode(settings.node_preset || 'shielded', settings.node_public_p2p);
    await waitForNode();
  } else {
    onStage('mining.stageCheckingNode');
    // Remembered before the bridge starts, so the address is kept even if that fails. The Kaspa
    // address is remembered after `startDual` has succeeded.
    remember(miningNodeProfiles, 'Mining node', veshNode);
  }

  // Spreading `false` adds nothing, so the node address is left out altogether for a local node.
  const bridge = {
    stratumPort: Number(setup.stratumPort),
    minShareDiff: Number(setup.minShareDiff),
    veshMode,
    ...(veshMode === 'custom' && { veshNodeAddr: veshNode }),
  };
  if (mode === 'solo') {
    onStage('mining.stageStartingSolo');
    await desktopServices.startSolo({ ...bridge, payoutAddress });
    return;
  }
  onStage('mining.stageStartingDual');
  const kaspa = { kaspaPayout, kaspaMode, ...(kaspaMode === 'custom' && { kaspaNodeAddr: kaspaNode }) };
  await desktopServices.startDual({ ...bridge, ...kaspa, veshPayout: payoutAddress });
  if (kaspaMode === 'custom') remember(kaspaNodeProfiles, 'Kaspa mining node', kaspaNode);
}

/** One that still syncs will do: the bridge waits for it. */
async function waitForNode(): Promise<void> {
  // Asks first and sleeps after, so a node that already answers costs no wait. A node that runs
  // but reports an error is asked again until the time is up.
  for (const end = clock.now() + NODE_ANSWERS_WITHIN_MS; clock.now() < end; await clock.sleep(ASK_AGAIN_MS)) {
    const { running, error } = await desktopServices.nodeStatus();
    if (running && !error) return;
  }
  throw new Error(t('mining.nodeNotReady'));
}

/** To be picked again. One that is known keeps the name that the user gave it. */
function remember(profiles: ProfileStore, name: string, address: string): void {
  // Addresses are compared letter for letter, which is why they were trimmed before.
  if (!profiles.load().some((profile) => profile.address === address)) profiles.save(name, address);
}
