import { shuffle } from 'es-toolkit'
import { isNumericText } from '../number/number-text'

export interface KeypadKey {
  text: string
  type?: 'extra' | 'clear' | 'delete' | 'submit'
  /** Takes the place of two keys. */
  wide?: boolean
}

export type DigitOrder = 'phone' | 'calculator' | 'random'

const ROWS = { phone: '123456789', calculator: '789456123' }

/** The nine digits and the row below them, whose free places hold up to two extra keys. */
export function digitKeys(extraKeys: readonly string[], order: DigitOrder = 'phone'): KeypadKey[] {
  const digits = order === 'random' ? shuffle([...ROWS.phone]) : [...ROWS[order]]
  const extras = extraKeys.slice(0, 2).map((text): KeypadKey => ({ text, type: 'extra' }))
  const zero: KeypadKey = { text: '0', wide: extras.length < 2 }
  const [first, second] = extras
  const below = second ? [first, zero, second] : first?.text === '.' ? [zero, first] : [...extras, zero]
  return [...digits.map((text) => ({ text })), ...below]
}

/** The typed text with one more key: "-" goes in front, and neither it nor "." stands there twice. */
export function typeKey(text: string, key: string): string {
  if (key === '-') return text.includes('-') ? text : '-' + text
  if (key === '.') return text.includes('.') || !isNumericText(text) ? text : text + '.'
  return text + key
}
