// The screens beside the wallet. What is not listed here has no button and no address.
import { settings } from '../platform/settings';
import { later } from '../ui/later';
import { nameScreens } from '../ui/route';

type Screen = ReturnType<typeof later<object>>;
/** Few people open these. */
const RARE = { ahead: false };

export const screens: Partial<Record<string, Screen>> = {
  '/diagnostics': later(async () => (await import('../diagnostics/DiagnosticsScreen')).DiagnosticsScreen),
  '/node': later(async () => (await import('../services/node/NodeRunner')).NodeRunner, RARE),
  '/mine': later(async () => (await import('../services/mining/Mining')).Mining, RARE),
  '/self-host': later(async () => (await import('../services/selfHost/SelfHost')).SelfHost, RARE),
  '/services': later(async () => (await import('../services/directory/Services')).Services, RARE),
  ...(settings.explorer && { '/explore': later(async () => (await import('../explorer/Explorer')).Explorer, RARE) }),
};

nameScreens(Object.keys(screens));

/** Blocks, payments and addresses have pages of the explorer: /explore/block/06fc… */
export function screenPath(path: string): string {
  return /^\/explore\/[^/]+\/[^/]+$/.test(path) ? '/explore' : path;
}
