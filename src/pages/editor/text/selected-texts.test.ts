import { beforeEach, expect, test, vi } from 'vitest'
import { registerService } from '@/app/services'
import { alignTexts, canWeld, changeFont, changeMeasure, sharedFamily, valuesOf } from './selected-texts'

const update = vi.hoisted(() => vi.fn())
vi.mock('@/canvas/core/actions/attributes', () => ({ updateSelectedAttributes: update }))

const canvas = {}
const selection = { records: [] as object[], count: 1 }
const store = { selection, pages: { requireCanvas: () => canvas } }
const fonts = {
  adjustSubfamilyForFamilyChanges: (_family: object, old: string) => old,
  preloadTextWithText: vi.fn(async () => undefined),
  isLineFont: ({ fontSubfamily }: { fontSubfamily: string }) => fontSubfamily === 'SingleLine',
}
const stopFilling = vi.fn()
registerService('processingValues', () => ({ stopFilling, followLetters() {} }) as never)
registerService('canvasStore', () => store as never)
registerService('fonts', () => fonts as never)

const lato = { fontFamily: 'Lato', fontSource: 'build-in', fontSubfamily: 'Bold' } as const
const text = (id: string, style = {}) => ({ id, type: 'TEXT', text: 'ab', style: { ...lato, fontSize: 12, ...style } })

beforeEach(() => {
  update.mockClear()
  selection.records = [text('a'), text('b', { fontSize: 24, curveY: 5 })]
})

test('texts that differ tell all their values', () => {
  expect(valuesOf('fontSize')).toEqual([12, 24])
  expect(sharedFamily()).toEqual({ fontFamily: 'Lato', fontSource: 'build-in' })
  selection.records = [text('a'), text('b', { fontSource: 'system' })]
  expect(sharedFamily()).toBeUndefined()
})

test.each([
  ['fontSize', 4000, 3000, 'selected'],
  ['leading', -30, -20, 'selected'],
  ['letterSpacing', 1.234, 1.23, 'selected'],
] as const)('%s %s is set as %s', (kind, value, expected, textsFixupAnchor) => {
  changeMeasure(kind, value)
  expect(update).toHaveBeenCalledExactlyOnceWith(canvas, { style: { [kind]: expected }, textsFixupAnchor })
})

test('texts on a curve keep their place when they are aligned', () => {
  alignTexts('left')
  expect(update).toHaveBeenCalledExactlyOnceWith(canvas, { style: { align: 'left' }, textsFixupAnchor: ['b'] })
})

test('of two fonts chosen one after the other the last one counts, however long they take', async () => {
  let loadFirst = () => {}
  fonts.preloadTextWithText.mockReturnValueOnce(
    new Promise((resolve) => {
      loadFirst = () => resolve(undefined)
    }),
  )
  const first = changeFont({ fontFamily: 'Slow', fontSource: 'system' })
  await changeFont({ fontFamily: 'Quick', fontSource: 'system' })
  loadFirst()
  await first
  const styles = update.mock.calls.map(([, { style }]) => style)
  expect(styles).toEqual([{ fontFamily: 'Quick', fontSource: 'system', fontSubfamily: 'Bold' }])
})

test('texts in letters of single strokes are no longer filled', async () => {
  await changeFont({ fontFamily: 'Lato', fontSource: 'build-in' })
  expect(stopFilling).not.toHaveBeenCalled()
  await changeFont({ fontFamily: 'EMS Tech', fontSource: 'build-in' }, 'SingleLine')
  expect(stopFilling).toHaveBeenCalledAfter(update)
})

test('other elements in the selection keep the texts as they are', () => {
  selection.records.push({ id: 'c', type: 'RECT' })
  changeMeasure('fontSize', 20)
  expect(update).not.toHaveBeenCalled()
  expect(canWeld.value).toBe(false)
})
