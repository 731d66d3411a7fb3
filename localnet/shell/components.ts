import { clock } from '../../src/platform/clock';
import type { ComponentSelection, DownloadProgress } from '../../src/platform/desktopHostMessages';
import { Refusal } from '../http';

const BYTES = 24_000_000;
const STEPS = 6;
const STEP_MS = 200;

/** The programs that the desktop host installs when they are wanted. */
export class Components {
  installed: Readonly<ComponentSelection> = { vesh: false, bridge: false, kaspa: false };
  /** Newer releases are there. */
  updates: Readonly<Pick<ComponentSelection, 'vesh' | 'bridge'>> = { vesh: false, bridge: false };
  #installing = false;
  readonly #onProgress: (progress: DownloadProgress) => void;

  constructor(onProgress: (progress: DownloadProgress) => void) {
    this.#onProgress = onProgress;
  }

  async install(selection: ComponentSelection): Promise<void> {
    if (this.#installing) throw new Refusal(409, 'Another installation is running.');
    this.#installing = true;
    try {
      for (const name of ['vesh', 'bridge', 'kaspa'] as const) {
        if (!selection[name]) continue;
        await this.#download(name);
        this.installed = { ...this.installed, [name]: true };
        this.updates = { ...this.updates, [name]: false };
      }
    } finally {
      this.#installing = false;
    }
  }

  async #download(component: string): Promise<void> {
    for (let step = 1; step <= STEPS; step += 1) {
      await clock.sleep(STEP_MS);
      const phase = step < STEPS ? 'downloading' : 'verifying';
      this.#onProgress({ component, phase, received: (BYTES / STEPS) * step, total: BYTES });
    }
  }
}
