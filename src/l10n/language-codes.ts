/** From the code of a language to the name of its message tables. */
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

/** From the code of a language to the key under which device extensions keep their texts. */
export const EXT_LANG_BY_LOCALE: Record<string, string> = {
  'zh-CN': 'zh',
  'en-US': 'en',
  'zh-TW': 'zh-hant',
  'zh-HK': 'zh-hant',
}

export const DEFAULT_LANGUAGE = 'en-US'
