// Which services are shown, and what pressing one does.
import { builtinServices } from './builtinServices';
import type { ServiceCategory, ServiceEntry } from './directoryDocument';

export type Chip = 'all' | ServiceCategory;

const DEFAULT_CATEGORY = 'use';

/** Screens of the app take the place of pages. Maps, because the ids may come from anywhere. */
const ROUTES = new Map([
  ['web-wallet', '/'],
  ['explorer', '/explore'],
]);
const DESKTOP_ROUTES = new Map([
  ['mining-pools', '/mine'],
  ['node-solo-mining', '/node'],
]);

interface Surroundings {
  desktop: boolean;
  /** Whether the app has this screen. */
  exists: (path: string) => boolean;
}

/** Undefined for a service that is a page elsewhere. */
export function routeOf(id: string, { desktop, exists }: Surroundings): string | undefined {
  const route = ROUTES.get(id) ?? (desktop ? DESKTOP_ROUTES.get(id) : undefined);
  return route && (route === '/' || exists(route)) ? route : undefined;
}

/** What the directory says of a service counts more than what the app says. Those that lead nowhere are left out. */
export function mergeServices(remote: readonly ServiceEntry[], around: Surroundings): readonly ServiceEntry[] {
  const services = new Map(builtinServices().map((service) => [service.id, service]));
  for (const service of remote) services.set(service.id, service);
  return [...services.values()].filter(({ id, href }) => href !== '' || routeOf(id, around) !== undefined);
}

/** `asked`: by the address or a press. Without one, the usual category shows, unless it is empty. */
export function chosenChip(asked: Chip | undefined, services: readonly ServiceEntry[]): Chip {
  return asked ?? (servicesOf(DEFAULT_CATEGORY, services).length > 0 ? DEFAULT_CATEGORY : 'all');
}

export function servicesOf(chip: Chip, services: readonly ServiceEntry[]): readonly ServiceEntry[] {
  return chip === 'all' ? services : services.filter(({ categories }) => categories.includes(chip));
}
