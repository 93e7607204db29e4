import { reportFault } from '@/common/faults'
import PQueue from 'p-queue'
import { FONT_SOURCE, type FontSource } from '../text/types'
import { parseFontFile, readFontFaces } from './font-files'
import { compareSubfamilyNames, localizeChineseFontNames } from './names'
import type { FontFamilyItem, FontFiles, FontGroup, FontList, FontRecord, FontRecordCache } from './types'

/** Files read at a time: a system has hundreds, some of them very large. */
const CONCURRENCY = 4

/** All fonts there are. Files that have not changed since the last run are not opened again. */
export async function readFontList(files: FontFiles): Promise<FontList> {
  const systemPaths = await files.getSystemPaths().catch((error): string[] => {
    reportFault('The fonts of the system are missing:', error)
    return []
  })
  const stored = await files.loadRecords().catch(() => ({}) as Awaited<ReturnType<FontFiles['loadRecords']>>)
  const read = async (source: FontSource, paths: readonly string[]) =>
    [source, await readRecords(files, paths, stored[source] ?? {})] as const
  const records = await Promise.all([read(FONT_SOURCE.BUILD_IN, files.builtIn), read(FONT_SOURCE.SYSTEM, systemPaths)])
  files.saveRecords(Object.fromEntries(records)).catch((error) => reportFault('Font names were not stored:', error))
  const groups = records.filter(([, cache]) => Object.keys(cache).length > 0)
  return Object.fromEntries(groups.map(([source, cache]) => [source, groupFaces(source, cache)]))
}

async function readRecords(
  files: FontFiles,
  paths: readonly string[],
  stored: FontRecordCache,
): Promise<FontRecordCache> {
  const queue = new PQueue({ concurrency: CONCURRENCY })
  const read = async (path: string): Promise<FontRecordCache[string] | undefined> => {
    try {
      const mtimeMs = await files.getChangeTime(path)
      const known = stored[path]
      if (known && known.mtimeMs === mtimeMs) return known
      return { data: readFontFaces(path, await parseFontFile(await files.read(path))), mtimeMs }
    } catch (error) {
      reportFault(`The font ${path} cannot be read:`, error)
      return undefined
    }
  }
  const entries = await Promise.all(paths.map(async (path) => [path, await queue.add(() => read(path))] as const))
  return Object.fromEntries(entries.filter((entry): entry is [string, FontRecordCache[string]] => !!entry[1]))
}

function groupFaces(source: FontSource, cache: FontRecordCache): FontGroup {
  const families = new Map<string, FontRecord[]>()
  for (const record of Object.values(cache).flatMap(({ data }) => data)) {
    const family = families.get(record.familyName)
    if (family) family.push(record)
    else families.set(record.familyName, [record])
  }
  const names = [...families.keys()].sort((a, b) => a.localeCompare(b, undefined, { numeric: true }))
  return {
    key: source,
    fonts: Object.fromEntries(names.map((name) => [name, createFamily(source, families.get(name)!)])),
  }
}

function createFamily(source: FontSource, records: FontRecord[]): FontFamilyItem {
  records.sort((a, b) => compareSubfamilyNames(a.subfamilyName, b.subfamilyName))
  const [{ familyNames, postscriptName, fullName }] = records
  const faces = records.map(({ familyNames: _, subfamilyNames, ...face }) => ({
    ...face,
    names: localizeChineseFontNames(subfamilyNames),
    source,
  }))
  return {
    names: familyNames,
    source,
    postscriptName,
    fullName,
    subFontFamilies: Object.fromEntries(faces.map((face) => [face.subfamilyName, face])),
  }
}
