// The way to the phone shell's plugins. Arguments hold secrets: they are never logged.
import type { PhonePlugins } from './phoneShellMessages';

/** The plugin's methods, each answering later; and `addListener` for what it reports of itself. */
export type PhonePlugin<Name extends keyof PhonePlugins> = {
  [Method in keyof PhonePlugins[Name]['methods']]: Later<PhonePlugins[Name]['methods'][Method]>;
} & {
  addListener<Event extends keyof PhonePlugins[Name]['events']>(
    event: Event,
    listener: (payload: PhonePlugins[Name]['events'][Event]) => void,
  ): Promise<{ remove(): Promise<void> }>;
};

type Later<Method> = Method extends (...args: infer Args) => infer Answer ? (...args: Args) => Promise<Answer> : never;

const registered = new Map<string, unknown>();

/** Registers the plugin on first use; the shell refuses a second time. */
export function phonePlugin<Name extends keyof PhonePlugins>(name: Name): PhonePlugin<Name> {
  if (!globalThis.veshPhone) throw new Error('There is no phone shell here.');
  const plugin = registered.get(name) ?? globalThis.veshPhone.registerPlugin(name);
  registered.set(name, plugin);
  return plugin as PhonePlugin<Name>;
}
