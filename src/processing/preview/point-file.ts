import { noop } from 'es-toolkit'
import { fileHelper } from '@/app/files/file-helper'
import { DeApi } from '@/app/services/de-api'

export const POINTS_KIND = { LINE_SEGMENTS: 0, POINT: 1, BITMAP: 2, LINE2: 3 } as const

/** A stretch of the toolpath, with one value a point in each list. */
export interface PointRecord {
  count: number
  /** The points in the job's unit, x and y in turn. */
  places: Float32Array
  /** Way that the head has travelled since the job's first point. */
  distances: Float32Array
  /** 0 to 1000 is a grey; what is above 1000 is a colour, from 1001 on. */
  powers: Float32Array
  /** Numbers of the G commands: 0 travels, 1 works. */
  commands: Float32Array
  kind: number
  lineWidth: number
}

type SourceType = 'JSON' | 'IMAGE' | 'GCODE' | 'POINTS'

export function sourceType(path: string): SourceType {
  if (path.endsWith('.json')) return 'JSON'
  if (/\.(png|jpg)$/.test(path)) return 'IMAGE'
  if (/\.(gcode|gc|txt)$/.test(path)) return 'GCODE'
  return path.includes('points') ? 'POINTS' : 'GCODE'
}

const VALUES_PER_POINT = 5
/** Kind and line width. */
const LAST_VALUES = 2

/** Nothing, when there are fewer than two points. */
export function readRecord(floats: Float32Array): PointRecord | undefined {
  const count = Math.floor((floats.length - LAST_VALUES) / VALUES_PER_POINT)
  if (count < 2) return undefined
  const part = (from: number, to: number) => floats.subarray(from * count, to * count)
  return {
    count,
    places: part(0, 2),
    distances: part(2, 3),
    powers: part(3, 4),
    commands: part(4, 5),
    kind: Math.round(floats[VALUES_PER_POINT * count]),
    lineWidth: floats[VALUES_PER_POINT * count + 1],
  }
}

async function readFloats(path: string): Promise<Float32Array> {
  const { buffer, byteLength } = await fileHelper.readBytes(path)
  return new Float32Array(buffer, 0, Math.floor(byteLength / Float32Array.BYTES_PER_ELEMENT))
}

/** Number of files that are on their way while the caller is busy with one. */
const AHEAD = 8

/** Reads a toolpath piece by piece. */
export async function* readToolpath(path: string): AsyncGenerator<PointRecord> {
  const files = sourceType(path) === 'POINTS' ? [path] : await convertProgram(path)
  const coming: Promise<Float32Array>[] = []
  for (let next = 0; next < files.length || coming.length;) {
    while (next < files.length && coming.length < AHEAD) {
      const floats = readFloats(files[next++])
      // Its failure is told in its turn; nobody may be left to hear it.
      floats.catch(noop)
      coming.push(floats)
    }
    const record = readRecord(await coming.shift()!)
    if (record) yield record
  }
}

async function convertProgram(path: string): Promise<string[]> {
  const { pointPathPre = '', fileCount = 0 } = (await DeApi.wasmKit.genGcodeToPoints(path)) ?? {}
  return pointPathPre ? Array.from({ length: fileCount }, (_, index) => `${pointPathPre}${index}`) : []
}

/** Place of a picture in the job; without a size it is as large as it has pixels. */
export interface PicturePlace {
  x?: number
  y?: number
  width?: number
  height?: number
}

export interface PictureEntry extends PicturePlace {
  url: string
  /** The height of the stripes in which the program that follows prints the picture. */
  stripe?: number
}

/** Reads a list of pictures. Those without a place of their own lie beside it. */
export async function readPictureList(path: string): Promise<PictureEntry[]> {
  const entries: PictureEntry[] = [await fileHelper.readJSON(path)].flat()
  const folder = path.slice(0, path.lastIndexOf('/') + 1)
  return entries.map((entry) => ({ ...entry, url: entry.url.startsWith('file://') ? entry.url : folder + entry.url }))
}

/** Textures begin at the bottom, and bitmaps cannot be turned over later. */
export const readPicture = async (path: string): Promise<ImageBitmap> =>
  createImageBitmap(await fileHelper.readBlob(path.replace('file://', '')), { imageOrientation: 'flipY' })
