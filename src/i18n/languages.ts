// The languages of the app, in the order of every picker.

export interface LanguageEntry {
  /** Language tag. */
  code: string;
  /** Its own name. */
  name: string;
  flag: string;
  rtl?: true;
}

export const LANGUAGES: readonly LanguageEntry[] = [
  { code: 'en', name: 'English', flag: '🇬🇧' },
  { code: 'zh-CN', name: '简体中文', flag: '🇨🇳' },
  { code: 'zh-TW', name: '繁體中文', flag: '🇹🇼' },
  { code: 'es', name: 'Español', flag: '🇪🇸' },
  { code: 'hi', name: 'हिन्दी', flag: '🇮🇳' },
  { code: 'ar', name: 'العربية', flag: '🇸🇦', rtl: true },
  { code: 'fr', name: 'Français', flag: '🇫🇷' },
  { code: 'bn', name: 'বাংলা', flag: '🇧🇩' },
  { code: 'pt-BR', name: 'Português (Brasil)', flag: '🇧🇷' },
  { code: 'ru', name: 'Русский', flag: '🇷🇺' },
  { code: 'ur', name: 'اردو', flag: '🇵🇰', rtl: true },
  { code: 'id', name: 'Bahasa Indonesia', flag: '🇮🇩' },
  { code: 'de', name: 'Deutsch', flag: '🇩🇪' },
  { code: 'ja', name: '日本語', flag: '🇯🇵' },
  { code: 'tr', name: 'Türkçe', flag: '🇹🇷' },
  { code: 'vi', name: 'Tiếng Việt', flag: '🇻🇳' },
  { code: 'ko', name: '한국어', flag: '🇰🇷' },
  { code: 'it', name: 'Italiano', flag: '🇮🇹' },
  { code: 'th', name: 'ไทย', flag: '🇹🇭' },
  { code: 'pl', name: 'Polski', flag: '🇵🇱' },
  { code: 'fa', name: 'فارسی', flag: '🇮🇷', rtl: true },
  { code: 'uk', name: 'Українська', flag: '🇺🇦' },
  { code: 'nl', name: 'Nederlands', flag: '🇳🇱' },
  { code: 'ms', name: 'Bahasa Melayu', flag: '🇲🇾' },
  { code: 'sw', name: 'Kiswahili', flag: '🇰🇪' },
];

/** Where the translations lie. Each is a file of its own, fetched when its language is first wanted. */
export const catalogFiles = import.meta.glob<string>('./locales/*.json', {
  query: '?url',
  import: 'default',
  eager: true,
});

/** For development: the English, longer and from right to left, to see what a translation will do to a screen. */
export const MIRROR: LanguageEntry = { code: 'mirror', name: 'Mirrored English', flag: '🌐', rtl: true };
/** A build for users has none of it: the bundler drops what stands behind a constant `false`. */
export const HAS_MIRROR = import.meta.env.DEV || import.meta.env.VITE_MIRROR === '1';

/** As the browser knows it. */
export function languageTag(code: string): string {
  return HAS_MIRROR && code === MIRROR.code ? 'en' : code;
}

export function languageName(code: string): string {
  return LANGUAGES.find((language) => language.code === code)?.name ?? code;
}

/** The language among `offered` that serves somebody whose browser asks for `tag`. */
export function matchLanguageTag(tag: string, offered: readonly LanguageEntry[] = LANGUAGES): string | undefined {
  const wanted = tag.toLowerCase();
  const find = (matches: (code: string) => boolean) => offered.find(({ code }) => matches(code.toLowerCase()))?.code;
  const exact = find((code) => code === wanted);
  if (exact) return exact;
  if (wanted.startsWith('zh')) {
    const script = /hant|tw|hk|mo/.test(wanted) ? 'zh-tw' : 'zh-cn';
    return find((code) => code === script);
  }
  const primary = (code: string) => code.split('-')[0];
  return find((code) => primary(code) === primary(wanted));
}
