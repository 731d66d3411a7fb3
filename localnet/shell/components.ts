import { clock } from '../../src/platform/clock';
import type { ComponentSelection, DownloadProgress } from '../../src/platform/desktopHostMessages';
import { Refusal } from '../http';
import type { StoredTexts } from './files';

const BYTES = 24_000_000;
const STEPS = 6;
const STEP_MS = 200;

/** The programs that the desktop host installs when they are wanted. */
export class Components {
  installed: Readonly<ComponentSelection>;
  /** Newer releases are there. */
  updates: Readonly<Pick<ComponentSelection, 'vesh' | 'bridge'>> = { vesh: false, bridge: false };
  #installing = false;
  readonly #kept: StoredTexts;
  readonly #onProgress: (progress: DownloadProgress) => void;

  constructor(kept: StoredTexts, onProgress: (progress: DownloadProgress) => void) {
    this.#kept = kept;
    this.#onProgress = onProgress;
    this.installed = JSON.parse(kept.get('installed') ?? '{"vesh":false,"bridge":false,"kaspa":false}');
  }

  async install(selection: ComponentSelection): Promise<void> {
    if (this.#installing) throw new Refusal(409, 'Another installation is running.');
    this.#installing = true;
    try {
      for (const name of ['vesh', 'bridge', 'kaspa'] as const) {
        if (!selection[name]) continue;
        await this.#download(name);
        this.installed = { ...this.installed, [name]: true };
        this.#kept.set('installed', JSON.stringify(this.installed));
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
