// The screens beside the wallet. What is not listed here has no button and no address.
import { type ComponentType, lazy } from 'react';
import { later } from '../ui/later';
import { nameScreens } from '../ui/route';

export const screens: Partial<Record<string, ComponentType>> = {
  '/diagnostics': later(async () => (await import('../diagnostics/DiagnosticsScreen')).DiagnosticsScreen),
  // Not `later`: that loads ahead, and few open these.
  '/node': lazy(async () => ({ default: (await import('../services/node/NodeRunner')).NodeRunner })),
  '/mine': lazy(async () => ({ default: (await import('../services/mining/Mining')).Mining })),
};

nameScreens(Object.keys(screens));
