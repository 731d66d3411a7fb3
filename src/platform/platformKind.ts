export type PlatformKind = 'desktop' | 'android' | 'ios' | 'web';

export function platformKind(): PlatformKind {
  if (isDesktop()) return 'desktop';
  if (!isPhoneApp()) return 'web';
  const name = globalThis.veshPhone?.getPlatform();
  return name === 'android' || name === 'ios' ? name : 'web';
}

/** The desktop shell puts its bridge on the global object; that it is there is the sign. */
export function isDesktop(): boolean {
  return globalThis.veshDesktop !== undefined;
}

export function isPhoneApp(): boolean {
  return globalThis.veshPhone?.isNativePlatform() === true;
}

/** Not a plain web page. Installed apps may use plain-http wallet services on private networks. */
export function isInstalledApp(): boolean {
  return isDesktop() || isPhoneApp();
}
