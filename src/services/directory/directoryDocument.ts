// The services directory: a document that anybody on its host could change. It is trusted only as far as these rules
// allow, and one bad entry spoils the whole.
import { parseUrl } from '../../platform/parseUrl';
import { fieldsOf } from '../../platform/storedValue';

/**
 * These three lists serve twice: the types are derived from them and oneOf checks against them at
 * run time, so a new value is added in one place.
 */
export const CATEGORIES = ['store', 'use', 'earn', 'verify', 'build'] as const;
export const STATUSES = ['Live', 'Testing', 'Developer preview', 'Available', 'Published', 'Open'] as const;
export const ICONS = [
  'bot',
  'book',
  'code',
  'credit-card',
  'file-key',
  'git',
  'pickaxe',
  'search',
  'server',
  'terminal',
  'users',
  'wallet',
] as const;

export type ServiceCategory = (typeof CATEGORIES)[number];

export interface ServiceLink {
  label: string;
  href: string;
}

export interface ServiceEntry {
  id: string;
  name: string;
  description: string;
  categories: readonly ServiceCategory[];
  status: (typeof STATUSES)[number];
  tags: readonly string[];
  /** Words of its main link. */
  action: string;
  href: string;
  icon: (typeof ICONS)[number];
  secondary?: readonly ServiceLink[];
}

export interface ServicesDirectory {
  schema_version: 1;
  updated_at: string;
  services: readonly ServiceEntry[];
}

export const MAX_SERVICES = 100;

/** Undefined for anything that breaks a rule. */
export function validateServicesDirectory(value: unknown): ServicesDirectory | undefined {
  const { schema_version, updated_at, services } = fieldsOf(value);
  const updated = textOf(updated_at, 40);
  // Date.parse gives NaN for a text such as 'soon'. Any other version than the number 1 is
  // refused, the string '1' too.
  if (schema_version !== 1 || !updated || Number.isNaN(Date.parse(updated))) return undefined;
  const entries = listOf(services, MAX_SERVICES, validateServiceEntry);
  // Ids are compared after trimming. They must be unique because mergeServices keys its Map by
  // them, and the later of two would silently replace the first.
  if (!entries?.length || hasTwins(entries.map(({ id }) => id))) return undefined;
  return { schema_version, updated_at: updated, services: entries };
}

/** Only what is known of a service stays. */
export function validateServiceEntry(value: unknown): ServiceEntry | undefined {
  const fields = fieldsOf(value);
  const id = textOf(fields.id, 64);
  const [name, description, action] = [textOf(fields.name, 80), textOf(fields.description, 240), textOf(fields.action, 80)];
  const href = secureLink(fields.href);
  const categories = listOf(fields.categories, 5, (one) => oneOf(CATEGORIES, textOf(one, 16)));
  const tags = listOf(fields.tags, 8, (one) => textOf(one, 40));
  const [status, icon] = [oneOf(STATUSES, fields.status), oneOf(ICONS, fields.icon)];
  // A missing field means no links, but one that is present must be a sound list, so null is
  // refused.
  const secondary = 'secondary' in fields ? listOf(fields.secondary, 8, validateLink) : [];

  // Lower-case words and digits joined by single hyphens: 'a-b' passes, while 'A-b', '-a' and
  // 'a--b' don't.
  if (!id || !/^[a-z0-9]+(?:-[a-z0-9]+)*$/.test(id) || !name || !description || !action || !href) return undefined;
  // An empty list of tags is fine, an empty list of categories is not.
  if (!categories?.length || hasTwins(categories) || !tags || hasTwins(tags) || !status || !icon || !secondary) return undefined;
  // Built field by field, so unknown fields are never copied. `secondary` is left out when it is
  // empty.
  return { id, name, description, categories, status, tags, action, href, icon, ...(secondary.length > 0 && { secondary }) };
}

function validateLink(value: unknown): ServiceLink | undefined {
  const fields = fieldsOf(value);
  const [label, href] = [textOf(fields.label, 60), secureLink(fields.href)];
  return label && href ? { label, href } : undefined;
}

/**
 * Blank text counts as missing, and the length is measured after trimming.
 */
function textOf(value: unknown, longest: number): string | undefined {
  const text = typeof value === 'string' ? value.trim() : '';
  return text && text.length <= longest ? text : undefined;
}

/** Undefined as soon as one of them is none. */
function listOf<Item>(value: unknown, most: number, read: (item: unknown) => Item | undefined): Item[] | undefined {
  if (!Array.isArray(value) || value.length > most) return undefined;
  // Unreadable items are dropped only to be counted: if one of three fails, 2 is not 3 and the
  // whole list is refused.
  const items = value.map(read).filter((item) => item !== undefined);
  return items.length === value.length ? items : undefined;
}

const oneOf = <Choice extends string>(choices: readonly Choice[], value: unknown) => choices.find((choice) => choice === value);
const hasTwins = (texts: readonly string[]) => new Set(texts).size < texts.length;

function secureLink(value: unknown): string | undefined {
  const url = parseUrl(textOf(value, 2_048) ?? '');
  // Returns the address as the parser writes it, not as it was given. Requiring https also keeps
  // out 'javascript:' links.
  return url?.protocol === 'https:' && !url.username && !url.password ? url.href : undefined;
}
