/** The name of a language's message tables, by its code. */
export const LOCALE_BY_LANG_CODE: Record<string, string> = {
  zh: 'zh-CN',
  'zh-CN': 'zh-CN',
  en: 'en-US',
  'en-US': 'en-US',
  'zh-hant': 'zh-hant',
  'zh-TW': 'zh-hant',
  'zh-HK': 'zh-hant',
  de: 'de',
  es: 'es',
  fr: 'fr',
  it: 'it',
  ja: 'ja',
  ko: 'ko',
  ru: 'ru',
  uk: 'uk',
  sl: 'Slovenian',
}

/** The key under which device extensions keep their texts for a message table. */
export const extensionKeyOf = (table: string): string => ({ 'en-US': 'en', 'zh-CN': 'zh' })[table] ?? table

/** What browsers and screen readers call the language of a message table. */
export const languageTagOf = (table: string): string => (table === 'Slovenian' ? 'sl' : table)

export const DEFAULT_LANGUAGE = 'en-US'
