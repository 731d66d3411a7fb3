// The screens beside the wallet. What is not listed here has no button and no address.
import type { ComponentType } from 'react';
import { later } from '../ui/later';
import { nameScreens } from '../ui/route';

export const screens: Partial<Record<string, ComponentType>> = {
  '/diagnostics': later(async () => (await import('../diagnostics/DiagnosticsScreen')).DiagnosticsScreen),
};

nameScreens(Object.keys(screens));
