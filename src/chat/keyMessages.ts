// What the page and the key module's worker say to each other.
import type { keyModule } from './keyModule';

type Module = typeof keyModule;

export type KeyCall = { [Name in keyof Module]: { id: number; name: Name; args: Parameters<Module[Name]> } }[keyof Module];
/** Without an id: the worker is there. */
export type KeyAnswer = { id?: never } | { id: number; result: unknown } | { id: number; error: string };
