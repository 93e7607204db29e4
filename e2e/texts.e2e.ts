import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DisplayAttributes } from '@/canvas/scene/display/types'
import { openModule, type ModulePage } from './canvas-page'
import { loadLato } from './lato'

let texts: ModulePage<typeof import('./pages/texts')>

beforeAll(async () => {
  texts = await openModule('pages/texts.ts')
  await texts.call('useFont', await loadLato())
})

afterAll(() => texts?.close())

test.each<[string, DisplayAttributes, number[]]>([
  ['HELLO', { text: 'HELL' }, [4, 4]],
  ['HELL', { text: 'HE\nLLO' }, [4, 5]],
  ['HELL', { style: { letterSpacing: 2, curveY: 10, fontSize: 9 } as DisplayAttributes['style'] }, [4, 4]],
])('the letters of %s stay with %j where they can', async (from, change, expected) => {
  expect(await texts.call('countKeptLetters', from, change)).toEqual(expected)
})

test('size and scale of a text follow each other', async () => {
  expect(await texts.call('resize')).toEqual({ smaller: [1, 0.5], fontSize: 144 })
})

test.each([
  ['left', 0],
  ['center', 1],
  ['right', 2],
])('a growing text that is aligned %s keeps its place', async (align, fixed) => {
  const moved = await texts.call('grow', align)
  expect(moved.map((way) => way === 0)).toEqual([0, 1, 2].map((end) => end === fixed))
})

test('an empty text is kept only while somebody writes in it', async () => {
  expect(await texts.call('isKept', ' ', true)).toBe(true)
  expect(await texts.call('isKept', ' ', false)).toBe(false)
  expect(await texts.call('isKept', 'H', false)).toBe(true)
})
