import type { FontInfo, FontSource, GlyphData } from '../text/types'
import type { LocalizedNames } from './names'

/** An opened face. */
export interface OpenFont {
  readonly info: FontInfo
  readonly characterSet: readonly number[]
  hasGlyph(codePoint: number): boolean
  /** A character that the face lacks has an outline too, often a box. */
  readGlyph(codePoint: number): GlyphData
}

/** Makes one outline of strokes that lie over each other. */
export type UniteStrokes = (d: string) => string

/** Description of a face that saves opening its file again. */
export interface FontRecord {
  /** A single font or one of a collection. */
  type: string
  path: string
  postscriptName: string
  fullName: string
  familyName: string
  subfamilyName: string
  familyNames: LocalizedNames
  subfamilyNames: LocalizedNames
  usWeightClass: number
  usWidthClass: number
  isItalic: boolean
  isOblique: boolean
  numGlyphs: number
  /** Whether it is one of the named instances of a variable font. */
  isVariation: boolean
}

export interface FontFaceItem extends Omit<FontRecord, 'familyNames' | 'subfamilyNames'> {
  names: LocalizedNames
  source: FontSource
}

export interface FontFamilyItem {
  names: LocalizedNames
  source: FontSource
  /** The names of the first face. */
  postscriptName: string
  fullName: string
  /** The faces by subfamily name, in the order in which they are listed. */
  subFontFamilies: Record<string, FontFaceItem>
}

export interface FontGroup {
  key: FontSource
  /** The families by their names. */
  fonts: Record<string, FontFamilyItem>
}

export type FontList = Partial<Record<FontSource, FontGroup>>

/** Faces read from files, by path, and the time of each file's last change. */
export type FontRecordCache = Record<string, { data: FontRecord[]; mtimeMs?: number }>

/** The files of the application's and of the system's fonts. */
export interface FontFiles {
  /** A key of the fallback fonts' table. */
  platform: string
  /** The files that come with the application. */
  builtIn: readonly string[]
  /** The paths of the two fonts that are needed before any list is read. */
  defaultPath: string
  fallbackPath: string
  getSystemPaths(): Promise<string[]>
  read(path: string): Promise<Uint8Array>
  /** The time of the last change in milliseconds; nothing for files that never change under their path. */
  getChangeTime(path: string): Promise<number | undefined>
  /** Faces as the last run has stored them. */
  loadRecords(): Promise<Partial<Record<FontSource, FontRecordCache>>>
  saveRecords(records: Partial<Record<FontSource, FontRecordCache>>): Promise<unknown>
}
