/*
 * Finds the installed face for a CSS font style. The families are tried in the order of the style
 * sheet, each first among the system's fonts and then among the built-in ones, and the first group
 * of faces found decides. That group is narrowed by weight, then style, then width. Each step
 * keeps at least one face, so a later one can only choose among what the earlier ones left.
 */
import type { CssFontStyle } from '../text/layout'
import { FONT_SOURCE, type FontAttributes, type FontSource } from '../text/types'
import { DEFAULT_FONT } from './tables'
import type { FontFaceItem, FontList } from './types'

const SEARCHED_SOURCES: FontSource[] = [FONT_SOURCE.SYSTEM, FONT_SOURCE.BUILD_IN]

const WIDTH_CLASSES: Record<string, number> = {
  'ultra-condensed': 1,
  'extra-condensed': 2,
  condensed: 3,
  'semi-condensed': 4,
  normal: 5,
  'semi-expanded': 6,
  expanded: 7,
  'extra-expanded': 8,
  'ultra-expanded': 9,
}

/** Computed styles give percentages. */
const WIDTH_SHARES = [50, 62.5, 75, 87.5, 100, 112.5, 125, 150, 200]

const facesOf = (list: FontList, source: FontSource): FontFaceItem[] =>
  Object.values(list[source]?.fonts ?? {}).flatMap(({ subFontFamilies }) => Object.values(subFontFamilies))

export const allFaces = (list: FontList): FontFaceItem[] => SEARCHED_SOURCES.flatMap((source) => facesOf(list, source))

export const fontAttrsOfFace = ({ familyName, subfamilyName, source }: FontFaceItem): FontAttributes => ({
  fontFamily: familyName,
  fontSubfamily: subfamilyName,
  fontSource: source,
})

/** A style sheet may also name a single face instead of a family. */
function* findCandidates(list: FontList, names: string[]): Generator<FontFaceItem[]> {
  for (const name of names) {
    for (const source of SEARCHED_SOURCES) {
      const family = list[source]?.fonts[name]
      // The names of single faces count only where the source has no family of that name.
      const faces = family
        ? Object.values(family.subFontFamilies)
        : facesOf(list, source).filter(({ postscriptName, fullName }) => postscriptName === name || fullName === name)
      // Empty groups are not passed on, so matchCssFont can take a first or last face without a
      // check.
      if (faces.length > 0) yield faces
    }
  }
}

/** The installed face that comes closest to what a style sheet asks for. */
export function matchCssFont(list: FontList, style: CssFontStyle): FontAttributes | null {
  const families = style['font-family'].split(',').map((name) => name.replace(/["']/g, '').trim())
  const fontStyle = style['font-style'] || 'normal'
  for (const candidates of findCandidates(list, families)) {
    let faces = candidates
    if (faces.length > 1) faces = narrowByWeight(faces, toWeight(style['font-weight']))
    if (faces.length > 1) faces = narrowByStyle(faces, fontStyle)
    if (faces.length > 1) faces = narrowByWidth(faces, toWidthClass(style['font-stretch']))
    // If several faces are still level, their order in the list decides: the first for normal
    // text, the last for any other style. This matters where no face is marked as italic or
    // oblique.
    return fontAttrsOfFace(fontStyle === 'normal' ? faces[0] : faces[faces.length - 1])
  }
  // A copy, so that changes to the result do not reach the shared constant.
  return families.includes(DEFAULT_FONT.fontFamily) ? { ...DEFAULT_FONT } : null
}

/**
 * Words other than 'bold', and a missing value, count as 400.
 */
const toWeight = (value: string): number => (value === 'bold' ? 700 : Number(value) || 400)

function toWidthClass(value: string): number {
  // Takes the first share that is not below the value: 80% stops at 87.5, index 3, and gives class
  // 4. Above 200% nothing is found, and the class is that of normal width.
  const share = value?.endsWith('%') ? WIDTH_SHARES.findIndex((each) => parseFloat(value) <= each) : -1
  return share >= 0 ? share + 1 : (WIDTH_CLASSES[value] ?? WIDTH_CLASSES.normal)
}

/**
 * Keeps the faces that style sheets would choose: a text of normal weight rather gets a lighter face, a bold one a
 * heavier.
 */
function narrowByWeight(faces: FontFaceItem[], wanted: number): FontFaceItem[] {
  const weights = [...new Set(faces.map(({ usWeightClass }) => usWeightClass))].sort((a, b) => a - b)
  const lighter = weights.findLast((weight) => weight < wanted)
  const heavier = weights.find((weight) => weight > wanted)
  // With 300 and 500 at hand, 400 gets 500; with 300 and 700 it gets 300, as 700 lies beyond 500.
  // A wanted 600 between 500 and 700 gets 700. If one side is empty, the other serves.
  const isHeavierBetter = wanted > 500 || (wanted >= 400 && heavier !== undefined && heavier <= 500)
  const nearest = isHeavierBetter ? (heavier ?? lighter) : (lighter ?? heavier)
  const chosen = weights.includes(wanted) ? wanted : nearest
  return faces.filter(({ usWeightClass }) => usWeightClass === chosen)
}

function narrowByStyle(faces: FontFaceItem[], style: string): FontFaceItem[] {
  const italic = faces.filter(({ isItalic }) => isItalic)
  const oblique = faces.filter(({ isOblique }) => isOblique)
  const choices: Record<string, FontFaceItem[][]> = {
    normal: [faces.filter(({ isItalic, isOblique }) => !isItalic && !isOblique)],
    italic: [italic, oblique],
    oblique: [oblique, italic],
  }
  // A style that is no key here, such as 'oblique 10deg', leaves the faces as they are, and so
  // does one that no face has.
  return choices[style]?.find(({ length }) => length > 0) ?? faces
}

function narrowByWidth(faces: FontFaceItem[], wanted: number): FontFaceItem[] {
  const widths = [...new Set(faces.map(({ usWidthClass }) => usWidthClass))].sort((a, b) => a - b)
  // Of classes 3 and 7, a wanted 5 gets 7. If all are narrower than wanted, the widest is taken.
  const chosen = widths.find((width) => width >= wanted) ?? widths[widths.length - 1]
  return faces.filter(({ usWidthClass }) => usWidthClass === chosen)
}
