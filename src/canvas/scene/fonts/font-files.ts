import type { Font, FontCollection } from 'fontkit/core'
import type { FontAttributes } from '../text/types'
import { openOutlineFont } from './glyphs'
import { LineFont } from './line-font'
import { pickLocalizedName, type LocalizedNames } from './names'
import type { FontRecord, OpenFont, UniteStrokes } from './types'

type OutlineFile = Font | FontCollection
type ParsedFile = OutlineFile | LineFont

/** Parts of a font that the parser's types leave out. */
type FontTables = Font & {
  name?: { records: Record<string, LocalizedNames | undefined> }
  fvar?: { axis: { axisTag: string }[]; instance: { name?: LocalizedNames; coord: number[] }[] }
}

let parser: Promise<typeof import('fontkit/core')> | undefined

/** Loads only what reads outlines: texts are laid out by ourselves. */
async function loadParser(): Promise<typeof import('fontkit/core')> {
  const [core, trueType, woff, woff2, collection, suitcase] = await Promise.all([
    import('fontkit/core'),
    import('fontkit/formats/TTFFont'),
    import('fontkit/formats/WOFFFont'),
    import('fontkit/formats/WOFF2Font'),
    import('fontkit/formats/TrueTypeCollection'),
    import('fontkit/formats/DFont'),
  ])
  core.registerFormat(trueType.TTFFont)
  core.registerFormat(woff.WOFFFont)
  core.registerFormat(woff2.WOFF2Font)
  core.registerFormat(collection.TrueTypeCollection)
  core.registerFormat(suitcase.DFont)
  return core
}

export async function parseFontFile(bytes: Uint8Array): Promise<ParsedFile> {
  if (bytes[0] === '<'.charCodeAt(0)) return new LineFont(new TextDecoder().decode(bytes))
  parser ??= loadParser()
  return (await parser).create(bytes)
}

const facesIn = (file: OutlineFile): FontTables[] => ('fonts' in file ? file.fonts : [file])

interface Variation {
  names: LocalizedNames
  settings: Record<string, number>
}

/** The named instances of a variable font; those without a name are counted. */
function variationsOf({ fvar, name }: FontTables): Variation[] {
  let unnamed = 0
  return (fvar?.instance ?? []).map(({ name: names, coord }) => {
    const settings = Object.fromEntries(fvar!.axis.map(({ axisTag }, i) => [axisTag.trim(), coord[i]]))
    if (names) return { names, settings }
    const copy = { ...name?.records.fontSubfamily }
    if (unnamed > 0) copy.en = `${copy.en ?? 'unknown'}_${unnamed}`
    unnamed++
    return { names: copy, settings }
  })
}

function readNames({ name }: FontTables) {
  const { preferredFamily, fontFamily, preferredSubfamily, fontSubfamily } = name?.records ?? {}
  const familyNames = preferredFamily ?? fontFamily ?? {}
  const subfamilyNames = preferredSubfamily ?? fontSubfamily ?? {}
  return {
    familyNames,
    subfamilyNames,
    familyName: pickLocalizedName(familyNames),
    subfamilyName: pickLocalizedName(subfamilyNames),
  }
}

/** The faces in a file: members of a collection, or the named instances of a variable font. */
export function readFontFaces(path: string, file: ParsedFile): FontRecord[] {
  if (file instanceof LineFont) return [file.describe(path)]
  return facesIn(file).flatMap((font): FontRecord[] => {
    const names = readNames(font)
    const { familyName, subfamilyName } = names
    // A dot marks the system's own faces, not meant for texts.
    if (!familyName || !subfamilyName || familyName.startsWith('.')) return []
    const os2 = font['OS/2'] as Font['OS/2'] | undefined
    const record: FontRecord = {
      ...names,
      type: file.type,
      path,
      postscriptName: String(font.postscriptName ?? ''),
      fullName: String(font.fullName ?? ''),
      usWeightClass: os2?.usWeightClass ?? 400,
      usWidthClass: os2?.usWidthClass ?? 5,
      isItalic: !!os2?.fsSelection.italic,
      isOblique: !!os2?.fsSelection.oblique,
      numGlyphs: font.numGlyphs,
      isVariation: false,
    }
    const variations = variationsOf(font)
    if (variations.length === 0) return [record]
    return variations.map(({ names: subfamilyNames, settings }) => {
      const name = pickLocalizedName(subfamilyNames)
      const ending = name === 'Regular' ? '' : `_${name.replace(/\s+/g, '-')}`
      return {
        ...record,
        subfamilyName: name,
        subfamilyNames,
        postscriptName: `${familyName}-${subfamilyName}${ending}`,
        usWeightClass: settings.wght ?? record.usWeightClass,
        isVariation: true,
      }
    })
  })
}

/** The face of that name in a parsed file; the only one whatever its name. */
export function openFontFace(
  file: ParsedFile,
  wanted: FontAttributes,
  uniteStrokes?: UniteStrokes,
): OpenFont | undefined {
  if (file instanceof LineFont) return file
  const font = findFontFace(file, wanted)
  return font && openOutlineFont(font, uniteStrokes)
}

function findFontFace(file: OutlineFile, { fontFamily, fontSubfamily }: FontAttributes): Font | undefined {
  const faces = facesIn(file)
  const family = faces.length > 1 ? faces.filter((font) => readNames(font).familyName === fontFamily) : faces
  for (const font of family) {
    const variation = variationsOf(font).find(({ names }) => pickLocalizedName(names) === fontSubfamily)
    if (variation) return font.getVariation(variation.settings)
  }
  return family.find((font) => readNames(font).subfamilyName === fontSubfamily) ?? faces[0]
}
