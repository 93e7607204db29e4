// @vitest-environment jsdom
import { readFile } from 'node:fs/promises'
import { beforeAll, expect, test } from 'vitest'
import { combinePoints, PathData } from '@/geometry'
import { FONT_SOURCE } from '../text/types'
import { FontManager } from './font-manager'
import { DEFAULT_FONT } from './tables'
import { leaveOutWaysBack } from './ways-back'

const FILES = 'src/canvas/scene/fonts/files'
/**
 * The paths are relative, so the tests have to run from the project's root.
 */
const LATO = 'node_modules/@expo-google-fonts/lato/400Regular/Lato_400Regular.ttf'
const readable = { fontFamily: 'EMS Readability', fontSubfamily: 'SingleLine', fontSource: FONT_SOURCE.BUILD_IN }

/**
 * Without units-per-em the reader assumes 1000, so this stroke is half an em high. Its path is
 * open, which the last check of the first test relies on.
 */
const SNOWMAN = `<svg xmlns="http://www.w3.org/2000/svg"><font id="Snow"><font-face font-family="Snow"/>
  <glyph unicode="☃" horiz-adv-x="500" d="M0 0V500"/></font></svg>`

let manager: FontManager
beforeAll(async () => {
  manager = new FontManager({
    platform: '',
    builtIn: [LATO, `${FILES}/EMSReadability.svg`, 'snowman'],
    defaultPath: LATO,
    fallbackPath: `${FILES}/DroidSansFallback.ttf`,
    // Without system fonts the results do not depend on the machine.
    getSystemPaths: async () => [],
    // 'snowman' is no file: its bytes come from the string above.
    read: async (path) => new Uint8Array(path === 'snowman' ? Buffer.from(SNOWMAN) : await readFile(path)),
    getChangeTime: async () => undefined,
    // Nothing is stored from an earlier run, so no faces come from a cache.
    loadRecords: async () => ({}),
    saveRecords: async () => undefined,
  })
  await manager.getGroupedFontList()
})

/**
 * Each M begins a contour of its own, so the cross becomes two strokes.
 */
const strokesOf = (path: string) => new PathData().addString(path).getContours().map(combinePoints)

test('letters of single strokes are open, and measured as they are drawn', async () => {
  await manager.preloadFontAndGlyphs(['H ’中'], readable)
  const { fontInfo, glyphData } = manager.getTextGlyphsSync({ ...readable, text: 'H ’中' })
  // A Z would join the two ends of a stroke with a line that the letter does not have.
  expect(glyphData.H.dPath).not.toContain('Z')
  expect(glyphData['’'].dPath).not.toContain('Z')
  expect(fontInfo.capHeight).toBeCloseTo(16.6, 1)
  // The box counts y upwards, so its top is the height of the letter.
  expect(glyphData.H.bbox.maxY).toBeCloseTo(fontInfo.capHeight!)
  expect(glyphData.H.bbox.minX).toBeCloseTo(glyphData.H.leftBearing)
  expect(glyphData[' ']).toMatchObject({ dPath: '' })
  expect(glyphData[' '].advanceWidth).toBeGreaterThan(0)
  // What the font lacks comes from others, but others take nothing from it.
  expect(glyphData['中'].dPath).toContain('Z')
  // The snowman font's own path has no Z, so finding one shows that the glyph came from another
  // font.
  await manager.preloadFontAndGlyphs(['☃'], DEFAULT_FONT)
  expect(manager.getTextGlyphsSync({ ...DEFAULT_FONT, text: '☃' }).glyphData['☃'].dPath).toContain('Z')
})

test.each([
  ['up a stem, half back and on', 'M0 0V10V5H8V10V0', ['0,0 0,10', '0,5 8,5 8,10', '8,5 8,0']],
  ['back a hair beside the stroke', 'M0 0V10L.1 0H8', ['0,0 0,10', '0.1,0 8,0']],
  ['a cross', 'M0 0L8 8M0 8L8 0', ['0,0 8,8', '0,8 8,0']],
  ['a sharp turn', 'M0 0L2 10L4 0', ['0,0 2,10 4,0']],
  [
    'a round letter of many pieces',
    'M0 0L.3 .1L.6 .3L.8 .6L.9 .9L.8 1.2',
    ['0,0 0.3,0.1 0.6,0.3 0.8,0.6 0.9,0.9 0.8,1.2'],
  ],
])('%s is drawn once', (_, path, expected) => {
  // In the first case the pen goes up to 10 and back to 5; that way back is left out, and the next
  // stroke begins at 0,5. At x = 8 it goes up from 5 to 10 and down to 0, of which only the piece
  // from 5 to 0 is new.
  const strokes = leaveOutWaysBack(strokesOf(path))
  expect(strokes.map((points) => points.map(({ x, y }) => `${+x.toFixed(2)},${+y.toFixed(2)}`).join(' '))).toEqual(
    expected,
  )
})
