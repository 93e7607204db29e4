const SKIN_TONE = '\\ud83c[\\udffb-\\udfff]'
const COMBINING_MARK = '[\\u0300-\\u036f\\ufe20-\\ufe23\\u20d0-\\u20f0]'
const FLAG = '(?:\\ud83c[\\udde6-\\uddff]){2}'
const PAIR = '[\\ud800-\\udbff][\\udc00-\\udfff]'
const BASIC = '[^\\ud800-\\udfff]'
const VARIANT = `[\\ufe0e\\ufe0f]?(?:${COMBINING_MARK}|${SKIN_TONE})?`
const JOINED = `\\u200d(?:${BASIC}|${FLAG}|${PAIR})${VARIANT}`

const CHARACTER = new RegExp(
  `${SKIN_TONE}(?=${SKIN_TONE})|` +
    `(?:${BASIC}${COMBINING_MARK}?|${FLAG}|${PAIR}|[\\ud800-\\udfff])${VARIANT}(?:${JOINED})*`,
  'g',
)

/**
 * The characters as a reader counts them. Stored texts keep their glyphs under these, so the rule must stay as it is,
 * whatever a browser's own segmenter learns.
 */
export const toUnicodeCharArray = (text: unknown): string[] =>
  typeof text === 'string' ? (text.match(CHARACTER) ?? []) : []

/** A line break of any system ends a line. */
export const splitTextToLines = (text: string): string[] => text.split(/\r\n|\r|\n/)
