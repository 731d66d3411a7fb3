// Screens that are loaded when they are first shown, or ahead of that once the page has time.
import { type ComponentType, lazy, useState } from 'react';
import { clock } from '../platform/clock';
import { takeNewRelease } from '../platform/newRelease';

const ASK_AGAIN_MS = 1_000;
const loads: (() => Promise<unknown>)[] = [];

/**
 * Drawn at once when it is there: React's own `lazy` shows the fallback first, and then for 300 ms. What few people open
 * is not loaded `ahead`.
 */
export function later<Props extends object>(load: () => Promise<ComponentType<Props>>, { ahead = true } = {}) {
  let loaded: ComponentType<Props> | undefined;
  const fetch = async () => ({ default: (loaded ??= await load()) });
  const Lazy = lazy(() => onceThereIsANetwork(fetch).catch(orTakeNewRelease)) as ComponentType<Props>;
  if (ahead) loads.push(fetch);
  function Later(props: Props) {
    const [Screen] = useState(() => loaded ?? Lazy); // the same for as long as it stands, or its state would be lost
    return <Screen {...props} />;
  }
  return Object.assign(Later, { load: fetch });
}

/** For what nobody has asked for. When it is missing, it is left out and takes no screen along. */
export function extra<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const nothing: ComponentType<Props> = () => null;
  return lazy(async () => ({ default: await onceThereIsANetwork(load).catch(() => nothing) })) as ComponentType<Props>;
}

async function orTakeNewRelease(error: unknown): Promise<never> {
  await takeNewRelease();
  throw error;
}

/** React would never ask again for what it could not have once. */
async function onceThereIsANetwork<Part>(load: () => Promise<Part>): Promise<Part> {
  for (;;) {
    try {
      return await load();
    } catch (error) {
      if (!(error instanceof DOMException && error.name === 'NetworkError')) throw error;
      await clock.sleep(ASK_AGAIN_MS);
    }
  }
}

/** So that no click waits for the network. */
export async function loadScreensAhead(): Promise<void> {
  await clock.sleep(1_000); // the screen that is wanted now goes first
  for (const load of loads) await onceThereIsANetwork(load).catch(() => {}); // the screen says so when it is opened
  // The letters of codes, too: a screen that has to look for others among the system's opens late, and moves when they come.
  await document.fonts?.load('1em "IBM Plex Mono"').catch(() => {});
}
