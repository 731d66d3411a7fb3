// The way to the desktop host. Arguments hold passphrases: they are never logged.
import type { DesktopBridge, HostCommands, HostEvents } from './desktopHostMessages';

/** Fails with the host's own text, which screens show as it is. */
export async function callHost<Command extends keyof HostCommands>(
  command: Command,
  ...[args]: Parameters<HostCommands[Command]>
): Promise<ReturnType<HostCommands[Command]>> {
  try {
    return (await bridge().invoke(command, args)) as ReturnType<HostCommands[Command]>;
  } catch (refusal) {
    throw refusal instanceof Error ? refusal : new Error(textOf(refusal), { cause: refusal });
  }
}

/** The host refuses with a text, or with an object that carries it. */
function textOf(refusal: unknown): string {
  const carries = typeof refusal === 'object' && refusal !== null && 'message' in refusal;
  return String(carries ? refusal.message : refusal);
}

/** Gives the function that ends it. */
export function onHostEvent<Event extends keyof HostEvents>(
  event: Event,
  listener: (payload: HostEvents[Event]) => void,
): Promise<() => void> {
  return bridge().listen(event, (payload) => listener(payload as HostEvents[Event]));
}

/** Opens a page or a mail in the system's own program. */
export async function openUrl(url: string): Promise<void> {
  if (!/^(?:https?|mailto):/i.test(url)) throw new Error(`Refused to open a ${url.split(':')[0]} address.`);
  await bridge().openUrl(url);
}

function bridge(): DesktopBridge {
  if (!globalThis.veshDesktop) throw new Error('There is no desktop shell here.');
  return globalThis.veshDesktop;
}
