import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { mapPoint } from '@/geometry'
import type { DisplayJSON } from '../display/types'
import { openFontFace, parseFontFile } from '../fonts/font-files'
import { DEFAULT_FONT } from '../fonts/tables'
import { toUnicodeCharArray } from './chars'
import { DEFAULT_FONT_DATA } from './default-font-data'
import { adaptMText, converStyleToSubFamily, splitFontFamily } from './legacy'
import { measureTextJSON } from './metrics'
import { TextMetricsHandle } from './metrics-handle'
import { convertTextJSONToPathJSONs } from './to-paths'
import { mmToPT } from './units'
import type { FontData, GlyphData } from './types'

const box = (width: number, height = 10): GlyphData => ({
  dPath: `M0 0L${width} 0L${width} ${-height}Z`,
  advanceWidth: width,
  advanceHeight: 25.4,
  leftBearing: 0,
  topBearing: 0,
  bbox: { minX: 0, minY: 0, maxX: width, maxY: height },
})

const FONT: FontData = {
  fontInfo: { lineHeight: 30.48, ascent: 25, descent: -5, capHeight: 18 },
  glyphData: { a: box(10), b: box(12), ' ': { ...box(5), dPath: '' } },
}

/** The origins of all characters and caret places, line by line. */
const origins = (text: string, style = {}) =>
  measureTextJSON({ text, style: { align: 'left', ...style }, fontData: FONT }).lineMetrics.map(({ charMetrics }) =>
    [...charMetrics.values()].map(({ bbox }) => [bbox.matrix!.tx, bbox.matrix!.ty].map((n) => Number(n.toFixed(3)))),
  )

test.each([
  [
    'ab',
    {},
    [
      [
        [0, 0],
        [10, 0],
        [22, 0],
      ],
    ],
  ],
  [
    'ab',
    { letterSpacing: 1 },
    [
      [
        [0, 0],
        [12.54, 0],
        [27.08, 0],
      ],
    ],
  ],
  [
    'ab\r\na',
    { letterSpacing: 1, align: 'center' },
    [
      [
        [0, 0],
        [12.54, 0],
        [27.08, 0],
      ],
      [
        [7.27, 30.48],
        [19.81, 30.48],
      ],
    ],
  ],
  [
    'a\rb',
    { leading: 2, align: 'right' },
    [
      [
        [2, 0],
        [12, 0],
      ],
      [
        [0, 35.56],
        [12, 35.56],
      ],
    ],
  ],
  // What the font lacks takes no room.
  [
    'a☃b',
    { letterSpacing: 1 },
    [
      [
        [0, 0],
        [12.54, 0],
        [12.54, 0],
        [27.08, 0],
      ],
    ],
  ],
])('%j with %j is laid out', (text, style, places) => {
  expect(origins(text, style)).toEqual(places)
})

test('the letters of Lato measure what the font says', async () => {
  const bytes = await readFile('node_modules/@expo-google-fonts/lato/400Regular/Lato_400Regular.ttf')
  const font = openFontFace(await parseFontFile(bytes), DEFAULT_FONT)!
  const glyphs = [...'HELO'].map((char) => [char, font.readGlyph(char.codePointAt(0)!)])
  const fontData: FontData = { fontInfo: font.info, glyphData: Object.fromEntries(glyphs) }
  const rounded = (data: FontData) =>
    JSON.parse(JSON.stringify(data), (_, value) => (typeof value === 'number' ? Number(value.toFixed(4)) : value))
  expect(rounded(fontData)).toEqual(DEFAULT_FONT_DATA)

  const { x, y, width, height, fontScale } = measureTextJSON({ text: 'HELLO', style: { fontSize: 36 }, fontData })
  expect([x, y, width, height, fontScale].map((n) => Number(n.toFixed(2)))).toEqual([2.21, -18.4, 76.97, 18.59, 0.5])
})

test('blanks and empty lines have a caret but no size', () => {
  const text = 'a \n\nb'
  const trimmed = measureTextJSON({ text, style: { align: 'left' }, fontData: FONT })
  expect(trimmed.lineMetrics.map(({ width, height }) => [width, height])).toEqual([
    [10, 10],
    [0, 0],
    [12, 10],
  ])
  const handle = new TextMetricsHandle({ text, style: { align: 'left' }, fontData: FONT })
  expect(handle.metrics.lineMetrics.map(({ width, height }) => [width, height])).toEqual([
    [15, 18],
    [0, 18],
    [12, 18],
  ])
  // The places before, between and behind the characters, line breaks included.
  expect([...handle.iterateCharHandles()].map(({ charIndex, char }) => charIndex + char.char)).toEqual([
    '0a',
    '1 ',
    '2',
    '3',
    '4b',
    '5',
  ])
  expect(handle.getChar(5)?.emBox.getMatrixBounds()).toMatchObject({ minX: 12, maxX: 12 })
  expect(handle.getChar(6)).toBeNull()
})

test.each([10, -10])('a text bends along circles with one centre (%d)', (curveY) => {
  const style = { align: 'center', curveX: 56, curveY }
  const { curveInfo, lineMetrics } = measureTextJSON({ text: 'aba\nb', style, fontData: FONT })
  const { curveAnchor, curveRadius, glyphOffsetY, linePaths, handlePath } = curveInfo
  expect(curveRadius).toBeCloseTo(Math.sign(curveY) * 161.8)
  expect(handlePath!.c.y).toBeCloseTo(curveAnchor.y + curveRadius!)
  for (const { c } of linePaths!) expect(c.y).toBeCloseTo(handlePath!.c.y)

  lineMetrics.forEach(({ charMetrics }, i) => {
    for (const { glyph, bbox } of charMetrics.values()) {
      if (!glyph) continue
      const middle = mapPoint(bbox.matrix!, glyph.advanceWidth / 2, glyphOffsetY!)
      const { c, radius } = linePaths![i]
      expect(Math.hypot(middle.x - c.x, middle.y - c.y)).toBeCloseTo(radius)
      // Left of the anchor the letters lean one way, right of it the other.
      expect(Math.sign(bbox.matrix!.b)).toBe(Math.sign(Math.round(middle.x - curveAnchor.x) * curveY))
    }
  })
})

test('lines closer together than their curve is wide stay finite', () => {
  const { bbox } = measureTextJSON({ text: 'a\na\na\na', style: { curveX: 1, curveY: 30 }, fontData: FONT })
  expect([bbox.minX, bbox.minY, bbox.maxX, bbox.maxY].every(Number.isFinite)).toBe(true)
})

test.each([
  ['e\u0301a', ['e\u0301', 'a']],
  ['👨‍👩‍👧🇩🇪x', ['👨‍👩‍👧', '🇩🇪', 'x']],
  ['👍🏽🏽🏽', ['👍🏽', '🏽', '🏽']],
  ['中\n', ['中', '\n']],
  [undefined, []],
])('%j is split into the characters that a reader sees', (text, characters) => {
  expect(toUnicodeCharArray(text)).toEqual(characters)
})

test('texts of the first editor get today’s style', () => {
  const old = {
    type: 'TEXT',
    x: 0,
    y: 0,
    height: 20,
    angle: 90,
    text: 'a\nb',
    style: { fontFamily: 'Lato', lineSize: 9 },
  }
  const adapted = adaptMText(old as unknown as DisplayJSON)
  expect(adapted).toMatchObject({ height: 16, style: { fontFamily: 'Lato', fontSubfamily: 'Regular', leading: 0 } })
  expect([adapted.x, adapted.y, adapted.style!.fontSize].map((n) => Number(n.toFixed(3)))).toEqual([-4, 0, 22.677])
  expect(adapted.style).not.toHaveProperty('lineSize')
  expect(adapted.style!.fontSize).toBe(mmToPT(8))
})

test.each([
  ['Serif Bold Italic', 'Serif', 'Bold Italic'],
  ['Sans Condensed Light', 'Sans', 'Condensed Light'],
  ['Boldface Sans', 'Boldface Sans', ''],
  [' Plain ', 'Plain', ''],
  [undefined, '', ''],
])('%j is split into family and face', (name, fontFamily, fontSubfamily) => {
  expect(splitFontFamily(name)).toEqual({ fontFamily, fontSubfamily })
})

test('weights and styles name a face', () => {
  expect(converStyleToSubFamily(700, 'italic')).toBe('Bold Italic')
  expect(converStyleToSubFamily(400)).toBe('Regular')
  expect(converStyleToSubFamily('200')).toBe('Thin')
})

test('a stored text becomes one group of paths', () => {
  const glyphs = [{ type: 'PATH', isFill: false }, { type: 'PATH' }]
  const text = {
    id: 't',
    groupTag: 'own',
    text: 'ab',
    isFill: true,
    layerColor: '#ff0000',
    fontData: FONT,
    charJSONs: glyphs,
  }
  const paths = convertTextJSONToPathJSONs(text as unknown as DisplayJSON)
  expect(paths).toMatchObject([
    { isFill: true, layerColor: '#ff0000', sourceId: 't' },
    { isFill: true, layerColor: '#ff0000', sourceId: 't' },
  ])
  expect(paths[0].groupTag).toBe(paths[1].groupTag)
  expect(paths[0].groupTag).toMatch(/^g-/)
})
