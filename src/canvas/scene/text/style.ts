import { merge } from 'es-toolkit'
import { BASE_FONT_SIZE } from './units'
import { FONT_SOURCE, type FontAttributes, type TextStyle } from './types'

export const DEFAULT_TEXT = 'HELLO'

/** The style of new texts; an application may set other values. */
export const DEFAULT_TEXT_STYLE: TextStyle = {
  fontFamily: 'Lato',
  fontSubfamily: 'Regular',
  fontSource: FONT_SOURCE.BUILD_IN,
  fontSize: BASE_FONT_SIZE,
  letterSpacing: 0,
  leading: 0,
  align: 'center',
  curveX: 56,
  curveY: 0,
}

export const completeTextStyle = (style: Partial<TextStyle> = {}): TextStyle => merge({ ...DEFAULT_TEXT_STYLE }, style)

export const fontAttrsOfStyle = ({ fontFamily, fontSubfamily, fontSource }: FontAttributes): FontAttributes => ({
  fontFamily,
  fontSubfamily,
  fontSource,
})
