/*
 * Checks number entry without a screen, from the text of a field and its edits to the keys, the
 * result and the range. Values and limits are in the stored unit and text is in the shown one, so
 * the cases with a scale cross between the two.
 */
import { expect, test } from 'vitest'
import { digitKeys, typeKey } from '../input/keypad'
import { editableInputs } from './inputs'
import { extraKeys, numberResult, shownRange } from './number-result'
import { editText, isNumericText, isWithinLimits, parseNumberText, readText, shownText, type Edit } from './number-text'

const INCH = { scale: 0.0393700787, fractionDigits: 3 }

// Unfinished text such as "-." must pass, or "-.5" could not be typed. 1.25e3 is 1250, so its two
// written decimals do not break the limit of one.
test.each([
  ['', undefined, true],
  ['-.', undefined, true],
  ['1.5.2', undefined, false],
  ['12a', undefined, false],
  ['1.23', 2, true],
  ['1.234', 2, false],
  ['1.25e3', 1, true],
  ['1e55', 1, false],
])('%j with %s decimals may be typed: %s', (text, digits, allowed) => {
  expect(isNumericText(text, digits)).toBe(allowed)
})

test('a field shows its value in its own unit, and gives back what was typed without a second rounding', () => {
  expect(shownText(25.4, INCH)).toBe('1')
  // 2 / 0.0393700787 is kept in full; rounded to the field's three decimals it would be 50.8.
  expect(readText('2', INCH)).toEqual({ num: 50.800000051816, text: '2' })
  expect(shownText(undefined, {})).toBe('0')
  expect(shownText(null, INCH)).toBe('')
  expect(parseNumberText('.', {})).toEqual({ num: 0, text: '0.' })
})

test('entries beyond the limits are moved to them, and are not handed on before', () => {
  const speed = { min: 3, max: 377 }
  expect(readText('500', speed)).toEqual({ num: 377, text: '377' })
  expect(readText('1', speed)).toEqual({ num: 3, text: '3' })
  expect(['1', '12', '-', '1.', '378'].map((text) => isWithinLimits(text, speed))).toEqual([
    false,
    true,
    false,
    false,
    false,
  ])
  // Limits hold for the stored value: 70 / 10 is 7, which is cut to 5 and shown as 50.
  expect(readText('70', { scale: 10, min: 1, max: 5 })).toEqual({ num: 5, text: '50' })
})

// With "--1" the first minus leaves 50 selected, the second takes the sign back, and 1 replaces
// the 50.
test.each([
  ['12|', '3', '123|'],
  ['1|23', '⌫', '|23'],
  ['|123', '⌫', '|123'],
  ['1|23|4', '9', '19|4'],
  ['12|', '-', '-12|'],
  ['|-12', '-', '|12'],
  // A new number is typed over the old one, whichever sign that had.
  ['|50|', '-', '-|50|'],
  ['|50|', '-15', '-15|'],
  ['|-50|', '-', '|50|'],
  ['|-50|', '-15', '-15|'],
  ['|50|', '--1', '1|'],
  ['|-50|', '-⌫1', '1|'],
])('%j with the keys %s becomes %j', (before, keys, after) => {
  // One bar is a caret, two enclose a selection. A lone bar is doubled, so "12|" also splits into
  // three parts, with an empty middle.
  const [left, selected, right] =
    before.split('|').length > 2 ? before.split('|') : before.replace('|', '||').split('|')
  const start = left.length
  let edit: Edit = { text: left + selected + right, start, end: start + selected.length }
  for (const key of keys) edit = editText(edit, key === '⌫' ? '' : key)
  const { text, end } = edit
  const marked = edit.start === end ? '|' : `|${text.slice(edit.start, end)}|`
  expect(text.slice(0, edit.start) + marked + text.slice(end)).toBe(after)
})

test('the keys beside the digits follow the field', () => {
  const row = (...extra: string[]) => digitKeys(extra).slice(9)
  expect(row()).toEqual([{ text: '0', wide: true }])
  expect(row('.').map(({ text }) => text)).toEqual(['0', '.'])
  expect(row('X').map(({ text }) => text)).toEqual(['X', '0'])
  expect(row('-', '.').map(({ text }) => text)).toEqual(['-', '0', '.'])
  // The order is random, so sorting is what makes it comparable: each digit must appear exactly
  // once.
  expect([...digitKeys([], 'random')].map(({ text }) => text).sort()).toEqual([...'0123456789'])

  expect(extraKeys({ attrs: { min: -5 } })).toEqual(['-', '.'])
  expect(extraKeys({ attrs: { min: 0, fractionDigits: 0 } })).toEqual([])
  expect(extraKeys({ attrs: { fractionDigits: 2, keyboardAttrs: { extraKey: '' } } })).toEqual([])
  expect(editableInputs([{ value: 1 }], true).map(extraKeys)).toEqual([['-', '.']])
  expect(typeKey('12', '-')).toBe('-12')
  // A second minus changes nothing here, whereas editText takes the sign away.
  expect(typeKey('-12', '-')).toBe('-12')
  expect(typeKey('3', '.')).toBe('3.')
  expect(typeKey('3.', '.')).toBe('3.')
})

test('several fields answer with what was changed as far as it is seen, or with all', () => {
  const inputs = [
    { id: 'x', value: 1.02, attrs: { fractionDigits: 1 } },
    { id: 'icon', type: 'icon' as const },
    { id: 'y', value: 5 },
  ]
  // At one decimal 1.02 looks the same as 1, so x counts as unchanged. The icon has no place among
  // the earlier values, so 4 belongs to y.
  expect(numberResult([1, 4], inputs)).toEqual({ y: 5 })
  expect(numberResult([1, 4], inputs, true)).toEqual([1.02, 5])
  expect(numberResult([1], [{ value: '' }])).toBe(null)
})

test('the range stands in the unit of the field', () => {
  const attrs = { min: 1, max: 25.4, ...INCH }
  expect(shownRange({ attrs: { ...attrs, unit: 'in' } })).toBe('0.039~1')
  // The same scale is not applied when the unit is mm.
  expect(shownRange({ attrs: { ...attrs, unit: 'mm' } })).toBe('1~25.4')
})
