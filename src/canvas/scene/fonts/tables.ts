/*
 * Fixed data about fonts: the default and the fallback faces, the listing order of subfamilies and
 * the Chinese names of faces. The code that sorts and translates names looks them up in lower case
 * and without blanks. The keys of the Chinese table must therefore be written that way, or they
 * are not found, while the sorting list is normalized when it is loaded and may keep its usual
 * spelling. In that list the position is the rank, so moving an entry changes the order in which
 * faces are shown.
 */
import { FONT_SOURCE, type FontAttributes } from '../text/types'

/**
 * Readonly holds only for the compiler, and this one object is shared, so hand out a copy where
 * the receiver may change it, as matchCssFont does.
 */
export const DEFAULT_FONT: Readonly<FontAttributes> = {
  fontFamily: 'Lato',
  fontSubfamily: 'Regular',
  fontSource: FONT_SOURCE.BUILD_IN,
}

/** Holds the characters of many languages. */
export const FALLBACK_FONT: Readonly<FontAttributes> = {
  fontFamily: 'Droid Sans Fallback',
  fontSubfamily: 'Regular',
  fontSource: FONT_SOURCE.BUILD_IN,
}

/**
 * Keeps the order of the families and asks for the 'Regular' face of each from the system's fonts.
 * There are lists for win32 and darwin only; another platform finds none.
 */
const systemFonts = (families: string[]): FontAttributes[] =>
  families.map((fontFamily) => ({ fontFamily, fontSubfamily: 'Regular', fontSource: FONT_SOURCE.SYSTEM }))

/** Fallback fonts for characters that the chosen font lacks, by platform. */
export const SYSTEM_FALLBACK_FONTS: Record<string, FontAttributes[]> = {
  win32: systemFonts([
    'Segoe UI',
    'Segoe UI Symbol',
    'Segoe UI Emoji',
    'Noto Emoji',
    'Microsoft YaHei',
    'Microsoft JhengHei',
    'SimHei',
    'STSong',
    'SimSun',
    'Yu Gothic',
    'Malgun Gothic',
    'Arial Unicode MS',
  ]),
  darwin: systemFonts([
    'Apple Symbols',
    'Noto Emoji',
    'PingFang SC',
    'PingFang TC',
    'STHeiti',
    'STSong',
    'SimSong',
    'Toppan Bunkyu Gothic',
    'Nanum Gothic',
    'Arial Unicode MS',
  ]),
}

/** Order in which the faces of a family are listed. */
export const SUBFAMILY_SORT_ORDER = [
  'Regular',
  'Regular Italic',
  'Italic',
  'Oblique',
  'Thin',
  'Thin Italic',
  'ExtraLight',
  'ExtraLight Italic',
  'UltraLight',
  'UltraLight Italic',
  'Light',
  'Light Italic',
  'Light Oblique',
  'Medium',
  'Medium Italic',
  'Medium Oblique',
  'Semibold',
  'SemiBold Italic',
  'Demi',
  'DemiBold',
  'DemiBold Italic',
  'Bold',
  'Bold Italic',
  'Bold Oblique',
  'ExtraBold',
  'ExtraBold Italic',
  'UltraBold',
  'UltraBold Italic',
  'Black',
  'Black Italic',
  'Black Oblique',
  'Heavy',
  'Heavy Italic',
  'Heavy Oblique',
  'ExtraBlack',
  'UltraBlack',
  'Condensed',
  'Condensed Thin',
  'Condensed Light',
  'Condensed Medium',
  'Condensed Bold',
  'Condensed ExtraBold',
  'Condensed Black',
]

/** Faces whose Chinese names are in Latin letters: simplified and traditional, by the name without blanks. */
export const CHINESE_FACE_NAMES: Record<string, [simplified: string, traditional: string]> = {
  regular: ['常规体', '標準體'],
  normal: ['常规体', '標準體'],
  italic: ['斜体', '斜體'],
  oblique: ['倾斜体', '傾斜體'],
  thin: ['极细体', '極細體'],
  extralight: ['特细体', '特細體'],
  ultralight: ['特细体', '特細體'],
  light: ['细体', '細體'],
  lightitalic: ['细斜体', '細斜體'],
  medium: ['中黑体', '中黑體'],
  mediumitalic: ['中黑斜体', '中黑斜體'],
  semibold: ['中粗体', '中粗體'],
  semibolditalic: ['中粗斜体', '中粗斜體'],
  demibold: ['中粗体', '中粗體'],
  bold: ['粗体', '粗體'],
  bolditalic: ['粗斜体', '粗斜體'],
  extrabold: ['特粗体', '特粗體'],
  ultrabold: ['特粗体', '特粗體'],
  heavy: ['超粗体', '超粗體'],
  black: ['黑体', '黑體'],
  condensed: ['紧缩体', '緊縮體'],
}
