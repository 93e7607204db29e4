/*
 * Checks the font manager against real font files from node_modules, with the other file services
 * stubbed. One manager and one mocked dialog serve all tests, so initFont must finish first and
 * each answer is queued just before the call that uses it. The later tests let checkFontAvailable
 * work on a text whose font is missing, and look at the record that it changes in place.
 */
import { readFile } from 'node:fs/promises'
import { beforeAll, expect, test, vi } from 'vitest'
import { MISSING_FONT_ACTION } from '@/common'
import type { DisplayJSON } from '../display/types'
import { TextLayout } from '../text/layout'
import { FONT_SOURCE, type FontData } from '../text/types'
import { AppFontManager } from './app-font-manager'

const packages = 'node_modules/@expo-google-fonts'
const LATO = `${packages}/lato/400Regular/Lato_400Regular.ttf`
const ATMA_LIGHT = `${packages}/atma/Atma_300Light.ttf`

const showLossFontsDialog = vi.fn<() => Promise<string>>()
const fonts = new AppFontManager({
  files: {
    platform: '',
    builtIn: [LATO, `${packages}/lato/700Bold/Lato_700Bold.ttf`, ATMA_LIGHT],
    defaultPath: LATO,
    fallbackPath: ATMA_LIGHT,
    // Without system fonts, the system menu is expected to be undefined.
    getSystemPaths: async () => [],
    read: readFile,
    getChangeTime: async () => 0,
    loadRecords: async () => ({}),
    saveRecords: async () => undefined,
  },
  langKey: () => 'zh-CN',
  showLossFontsDialog,
})

beforeAll(() => fonts.initFont())

test('menus list families and faces', () => {
  const { buildIn, system } = fonts.fontList('en-US')
  expect(system).toBeUndefined()
  // Atma comes first although its file is listed last, and the two Lato files share one entry.
  expect(buildIn!.children.map(({ label, value }) => [label, value])).toEqual([
    ['Atma', '{"fontFamily":"Atma","fontSource":"build-in"}'],
    ['Lato', '{"fontFamily":"Lato","fontSource":"build-in"}'],
  ])
  expect(buildIn!.children[1].subFontFamilies.map(({ label }) => label)).toEqual(['Regular', 'Bold'])
  expect(fonts.getFontName({ fontFamily: 'Lato', fontSource: FONT_SOURCE.BUILD_IN })).toBe('Lato')
  expect(fonts.getFontName({ fontFamily: 'Gone', fontSource: FONT_SOURCE.BUILD_IN })).toBe('')
})

// The columns are the new family, the face wanted and the face expected. Atma has only its Light
// file here, so Bold gives way to it; an unknown family yields Regular.
test.each([
  ['Lato', 'Bold', 'Bold'],
  ['Lato', 'Italic', 'Regular'],
  ['Atma', 'Bold', 'Light'],
  ['Gone', 'Bold', 'Regular'],
])('in %s, %s becomes %s', (fontFamily, face, expected) => {
  expect(fonts.adjustSubfamilyForFamilyChanges({ fontFamily, fontSource: FONT_SOURCE.BUILD_IN }, face)).toBe(expected)
})

/**
 * The returned text is the same object that the project holds, so a test sees what is written into
 * it.
 */
function findings(supportTextToPath = true) {
  const style = { fontFamily: 'Gone', fontSubfamily: 'Regular', fontSource: FONT_SOURCE.SYSTEM, fontSize: 20 }
  const fontData: FontData = { fontInfo: {}, glyphData: {} }
  const text = { id: 't', type: 'TEXT', text: 'a', style, fontData, charJSONs: [{ id: 'c' }] } as unknown as DisplayJSON
  const lossFontTextInfos = [{ canvasId: 'page', text }]
  return { text, project: { hasBetaText: false, supportTextToPath, lossFonts: new Set(['Gone']), lossFontTextInfos } }
}

test('texts without their font are written in another one, or become paths', async () => {
  const { text, project } = findings()
  showLossFontsDialog.mockResolvedValueOnce(MISSING_FONT_ACTION.TO_PATHS)
  const { convertTextToPathsResults } = await fonts.checkFontAvailable(project)
  expect(convertTextToPathsResults).toMatchObject([{ canvasId: 'page', text, paths: [{ id: 'c', sourceId: 't' }] }])

  showLossFontsDialog.mockResolvedValueOnce(MISSING_FONT_ACTION.REPLACE_FONT)
  // The comparison also rules out conversion results, as toEqual fails on an extra key with a
  // defined value.
  expect(await fonts.checkFontAvailable(project)).toEqual({ hasBetaText: false })
  expect(text.style).toMatchObject({ fontFamily: 'Lato', fontSource: 'build-in', fontSize: 20 })
  expect(text.fontData).toEqual(TextLayout.measureText({ ...text.style!, text: 'a' }))
  expect(text.fontData!.glyphData.a.dPath).not.toBe('')
})

test('a very old project is only told, and opens meanwhile', async () => {
  const { text, project } = findings(false)
  // This promise never settles: the test would time out if the check waited for the dialog.
  showLossFontsDialog.mockReturnValueOnce(new Promise(() => undefined))
  await fonts.checkFontAvailable(project)
  expect(text.style!.fontFamily).toBe('Lato')

  // Forgets earlier calls, which would fail the last expectation. The text stays listed in the
  // project; only the set of lost fonts is empty.
  showLossFontsDialog.mockClear()
  await fonts.checkFontAvailable({ ...project, lossFonts: new Set() })
  expect(showLossFontsDialog).not.toHaveBeenCalled()
})
