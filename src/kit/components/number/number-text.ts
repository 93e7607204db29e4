import { clampNumber, toFixedNumber, type NumberLimits } from '@/common/numbers'

const NUMBER_TEXT = /^-?\d*(\.\d*)?(e[+-]?\d*)?$/i

/** Whether a text is a number or on its way to one; `fractionDigits` limits its decimals. */
export function isNumericText(text: string, fractionDigits?: number): boolean {
  if (!NUMBER_TEXT.test(text)) return false
  if (fractionDigits === undefined) return true
  const [, decimals = '', exponent] = text.split(/\.|e\+?/i)
  return decimals.length <= fractionDigits || !!exponent
}

export interface ParsedNumber {
  /** NaN when the text is no number. */
  num: number
  text: string
}

/** Reads a typed text, and gives the text that stands for the rounded and limited number. */
export function parseNumberText(text: string, limits: NumberLimits): ParsedNumber {
  if (text === '.') return { num: 0, text: '0.' }
  const num = Number.parseFloat(text)
  const allowed = clampNumber(num, limits)
  return Number.isNaN(num) || allowed === num ? { num, text } : { num: allowed, text: String(allowed) }
}

/** A model value in the units of its field. */
export function toDisplayNumber<T extends number | null | undefined>(value: T, scale = 1, fractionDigits?: number) {
  if (value == null || Number.isNaN(value)) return value
  const shown = value * scale
  return fractionDigits === undefined ? shown : toFixedNumber(shown, fractionDigits)
}

export interface FieldNumber extends NumberLimits {
  /** Display units in one unit of the model. */
  scale?: number
}

const displayLimits = ({ min, max, scale = 1, fractionDigits }: FieldNumber): NumberLimits => ({
  fractionDigits,
  min: toDisplayNumber(min, scale, fractionDigits),
  max: toDisplayNumber(max, scale, fractionDigits),
})

/** The text in which a field shows a value of the model. */
export function shownText(value: number | null | undefined, field: FieldNumber): string {
  if (value === null) return ''
  return parseNumberText(String((value ?? 0) * (field.scale ?? 1)), displayLimits(field)).text
}

/** Reads a typed text: the value for the model, and the text that the field then shows. */
export function readText(text: string, field: FieldNumber): ParsedNumber {
  const { num, text: shown } = parseNumberText(text, displayLimits(field))
  return { num: clampNumber(num / (field.scale ?? 1), { min: field.min, max: field.max }), text: shown }
}

/** Whether a text already is a value that the field may hold, so that it can be handed on while someone types. */
export const isWithinLimits = (text: string, field: FieldNumber): boolean =>
  text !== '.' && !Number.isNaN(Number.parseFloat(text)) && readText(text, field).text === text

/** A text with what is selected of it; where nothing is, both ends are the caret. */
export interface Edit {
  text: string
  start: number
  end: number
  /** "-" was typed over the whole number: it belongs to the digits that replace it. */
  isNegative?: boolean
}

/**
 * Puts a key in place of the selection. An empty key takes the sign before the caret away. "-" turns the number's sign
 * and keeps its digits selected.
 */
export function editText({ text, start, end, isNegative }: Edit, key: string): Edit {
  const digits = text.startsWith('-') ? 1 : 0
  const isWhole = start <= digits && end === text.length && start < end
  if (key === '-') {
    const edited = digits ? text.slice(1) : '-' + text
    const move = (at: number) => Math.max(0, at + edited.length - text.length)
    return { text: edited, start: move(start), end: move(end), isNegative: isWhole && !isNegative }
  }
  if (key && isNegative && isWhole) return editText({ text: '', start: 0, end: 0 }, `-${key}`)
  const from = key === '' && start === end && start > 0 ? start - 1 : start
  const caret = from + key.length
  return { text: text.slice(0, from) + key + text.slice(end), start: caret, end: caret }
}
