import { APP_VERSION, BUILD_STAMP } from '../../connection/versions';
import { getDiagLevel } from '../../platform/eventLog';
import { platformKind } from '../../platform/platformKind';
import { networkPrivacyMode } from '../../platform/privacyMode';
import type { Fields } from '../../platform/scrub';

/** Offered by some browsers only. */
interface MoreFacts {
  deviceMemory?: number;
  connection?: { effectiveType?: string; type?: string; saveData?: boolean };
}

/** Where the app runs. */
export function envRecord(): Fields {
  const { userAgent, language, hardwareConcurrency, onLine, deviceMemory, connection } = navigator as Navigator & MoreFacts;
  return {
    platform: platformKind(),
    app_version: APP_VERSION,
    built: BUILD_STAMP,
    ua: userAgent,
    lang: language,
    cores: hardwareConcurrency,
    device_memory_gb: deviceMemory,
    screen: `${screen.width}x${screen.height}@${devicePixelRatio}`,
    viewport: `${innerWidth}x${innerHeight}`,
    online: onLine,
    net_type: connection?.effectiveType ?? connection?.type,
    save_data: connection?.saveData,
    reduced_motion: globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches,
    privacy_mode: networkPrivacyMode(),
    level: getDiagLevel(),
  };
}
