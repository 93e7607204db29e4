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

test('a stored text keeps its letters without their font, and takes new ones from what is there', async () => {
  const own = 'M0 0L5 0L5 -9Z'
  const [first, second] = await texts.call('outlinesOf', 'HL', { H: own })
  expect(first).toBe(own)
  expect(second).toMatch(/^M4.67 -2.07/)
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

// An H is 7.56 wide at this size.
test.each([
  [
    '<text x="10" y="5"> H <tspan>H</tspan><tspan dx="5" font-size="20">H</tspan> </text>',
    'H @10 5,H@19 5,H@32 5 (20)',
  ],
  ['<text x="1 50" y="5"><tspan>H</tspan><tspan>H</tspan></text>', 'H@1 5,H@50 5'],
  [
    '<text x="100" y="5" text-anchor="middle">HH<tspan>HH</tspan><tspan x="50">H</tspan></text>',
    'HH@85 5,HH@100 5,H@46 5',
  ],
  ['<text x="1 20 30" y="5">HHHH</text>', 'H@1 5,H@20 5,HH@30 5'],
  ['<text x="50" text-anchor="end" textLength="40">H<tspan>H</tspan></text>', 'H@10 0,H@42 0'],
  [
    '<text x="50" text-anchor="end" textLength="40" lengthAdjust="spacingAndGlyphs">H<tspan>H</tspan></text>',
    'H@10 0,H@30 0',
  ],
  ['<text x="1" y="5" style="text-transform: uppercase">h<tspan dx="5">h</tspan></text>', 'H@1 5,H@14 5'],
  ['<text x="1" y="50">H<tspan baseline-shift="-5">H</tspan></text>', 'H@1 50,H@9 55'],
  ['<text x="1" y="50" dominant-baseline="middle">H<tspan baseline-shift="super">H</tspan></text>', 'H@1 53,H@9 49'],
  ['<text xml:space="preserve" x="1" y="5">H  H</text>', 'H  H@1 5'],
  [
    '<text x="1" y="5" rotate="0 30">HH<tspan rotate="0">HH</tspan>H</text>',
    'H@1 5,H@9 5 (turned 30),HH@16 5,H@31 5 (turned 30)',
  ],
  ['<text x="1" y="5" word-spacing="10">H HH <tspan>H</tspan></text>', 'H @1 5,HH @20 5,H@48 5'],
  ['<text x="50" y="5" writing-mode="tb">H</text>', 'H@47 5 (turned 90)'],
  ['<text x="50" y="5" style="writing-mode: vertical-rl; text-orientation: upright">H</text>', 'H@46 14'],
  ['<text text-anchor="end">\n  <tspan x="100" y="5">H\tH</tspan></text>', 'H H@83 5'],
])('%s is imported piece by piece', async (svg, expected) => {
  const pieces = await texts.call('importText', svg)
  const seen = pieces.map(
    ([text, x, y, size, angle]) =>
      `${text}@${x} ${y}${size === 10 ? '' : ` (${size})`}${angle ? ` (turned ${angle})` : ''}`,
  )
  expect(seen.join()).toBe(expected)
})
