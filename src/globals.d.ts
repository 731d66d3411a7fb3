/** What a deployment may set at build time. `src/platform/settings.ts` reads it, and says what it means. */
interface ImportMetaEnv {
  readonly VITE_WALLET_SERVICE?: string;
  readonly VITE_ONION_SERVICE?: string;
  readonly VITE_CHAIN_GATEWAY?: string;
  readonly VITE_EXPLORER?: string;
  readonly VITE_EXPLORER_SITE?: string;
  readonly VITE_SOURCE_CODE?: string;
  readonly VITE_PRICE_FEED?: string;
  readonly VITE_DOWNLOADS?: string;
  readonly VITE_CHAIN_FILES?: string;
  readonly VITE_CHAIN_MIRROR?: string;
  readonly VITE_SERVICES_DIRECTORY?: string;
  readonly VITE_SERVICE_PAGES?: string;
  readonly VITE_PUBLIC_NODES?: string;
  readonly VITE_FORMER_PUBLIC_NODES?: string;
  readonly VITE_ORBOT_PLAY_STORE?: string;
  readonly VITE_ORBOT_APP_STORE?: string;
  readonly VITE_WEB_DOMAIN?: string;
  readonly VITE_KNOWN_HOSTS?: string;
  /** Public key of the network: 64 hexadecimal digits. */
  readonly VITE_NETWORK_KEY?: string;
  /** Version and time of the release, set by the build; without them it is a development build. */
  readonly VITE_RELEASE?: string;
  readonly VITE_BUILT?: string;
  /** Lets screens be tried in mirrored English. */
  readonly VITE_MIRROR?: string;
}

/** The shells put their bridges here; `src/platform/desktopHost.ts` and `phoneShell.ts` use them. */
declare var veshDesktop: import('./platform/desktopHostMessages').DesktopBridge | undefined;
declare var veshPhone: import('./platform/phoneShellMessages').PhoneBridge | undefined;
