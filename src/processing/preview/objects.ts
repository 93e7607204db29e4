import { appLogger } from '@/app/log/app-logger'
import {
  Group,
  InstancedBufferAttribute,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  Points,
  ShaderMaterial,
  SRGBColorSpace,
  Texture,
  type BufferGeometry,
  type Object3D,
} from 'three'
import { Line2 } from 'three/addons/lines/Line2.js'
import { LineGeometry } from 'three/addons/lines/LineGeometry.js'
import { LineMaterial } from 'three/addons/lines/LineMaterial.js'
import * as shaders from './materials.glsl'
import type { Section, Track } from './player'
import { createPrint } from './printed-picture'
import { createBands, pathGeometry, waysBetween } from './scan-lines'
import {
  POINTS_KIND,
  readPicture,
  readPictureList,
  readToolpath,
  sourceType,
  type PictureEntry,
  type PicturePlace,
  type PointRecord,
} from './point-file'

interface Uniform<T> {
  value: T
}

/** Values that may change while a preview is shown. Materials hold these very records: one change reaches all. */
interface PathUniforms {
  [name: string]: Uniform<unknown>
  showTravel: Uniform<boolean>
  /** Distance up to which dots are seen. */
  maxDistance: Uniform<number>
}

export interface Drawing {
  group: Group
  sections: Section[]
  uniforms: PathUniforms
}

const RECORDS_PER_OBJECT = 100

/** Reads all sources, one after another. */
export async function drawPreview(sources: string[], signal: AbortSignal): Promise<Drawing> {
  const drawing: Drawing = {
    group: new Group(),
    sections: [],
    uniforms: { showTravel: { value: true }, maxDistance: { value: 300 } },
  }
  let prints: PictureEntry[] = []
  for (const source of sources) {
    const type = sourceType(source)
    if (type === 'IMAGE') drawing.group.add(await createPicture(source))
    else if (type === 'JSON') {
      const entries = await readPictures(source)
      prints = entries.filter(({ stripe }) => stripe)
      drawing.group.add(...(await createPictures(entries.filter(({ stripe }) => !stripe))))
    } else {
      drawing.sections.push(await drawToolpath(source, drawing, prints, signal))
      prints = []
    }
    signal.throwIfAborted()
  }
  return drawing
}

async function drawToolpath(
  source: string,
  { group, uniforms }: Drawing,
  prints: readonly PictureEntry[],
  signal: AbortSignal,
): Promise<Section> {
  const clipDistance = { value: 0 }
  const tracks: Track[] = []
  const add = (object: Object3D, track: Track) => {
    group.add(object)
    tracks.push(track)
  }
  const materialOf = (vertexShader: string) =>
    new ShaderMaterial({
      vertexShader,
      fragmentShader: shaders.PATH_FRAGMENT,
      uniforms: { ...uniforms, clipDistance },
      transparent: true,
    })

  let segments: PointRecord[] = []
  const mergeSegments = () => {
    if (!segments.length) return
    const geometry = createGeometry(segments)
    segments = []
    add(new LineSegments(geometry, materialOf(shaders.SEGMENT_VERTEX)), trackOf(geometry))
  }

  for await (const record of readToolpath(source)) {
    signal.throwIfAborted()
    if (record.kind === POINTS_KIND.LINE_SEGMENTS) {
      segments.push(record)
      if (segments.length === RECORDS_PER_OBJECT) mergeSegments()
      continue
    }
    mergeSegments()
    if (record.kind === POINTS_KIND.BITMAP) {
      add(createBands(record, clipDistance), wideTrackOf(record))
      group.add(new LineSegments(createGeometry([waysBetween(record)]), materialOf(shaders.SEGMENT_VERTEX)))
    } else if (record.kind === POINTS_KIND.POINT) {
      const geometry = createGeometry([record])
      add(new Points(geometry, materialOf(shaders.DOT_VERTEX)), trackOf(geometry))
    } else add(createWideLine(record, { ...uniforms, clipDistance }), wideTrackOf(record))
  }
  mergeSegments()
  for (const print of prints) group.add(await createPrint(print, tracks, clipDistance))
  return {
    tracks,
    reveal: (distance) => {
      clipDistance.value = distance
    },
  }
}

/** Makes one geometry for all records, with a value for each point. */
function createGeometry(records: PointRecord[]): BufferGeometry {
  const count = records.reduce((sum, record) => sum + record.count, 0)
  const position = new Float32Array(3 * count)
  const [travelled, power, command] = [0, 0, 0].map(() => new Float32Array(count))
  let start = 0
  for (const { count, places, distances, powers, commands } of records) {
    for (let index = 0; index < count; index++) {
      position[3 * (start + index)] = places[2 * index]
      position[3 * (start + index) + 1] = places[2 * index + 1]
    }
    travelled.set(distances, start)
    power.set(powers, start)
    command.set(commands, start)
    start += count
  }
  return pathGeometry(position, { travelled, power, command })
}

const trackOf = ({ attributes: { position, travelled } }: BufferGeometry): Track => ({
  distances: travelled.array,
  placeOf: (index) => ({ x: position.array[3 * index], y: position.array[3 * index + 1] }),
})

const wideTrackOf = ({ places, distances }: PointRecord): Track => ({
  distances,
  placeOf: (index) => ({ x: places[2 * index], y: places[2 * index + 1] }),
})

function createWideLine(record: PointRecord, uniforms: Record<string, Uniform<unknown>>): Line2 {
  const { count, places, distances, powers, commands, lineWidth } = record
  const positions = new Float32Array(3 * count)
  for (let index = 0; index < count; index++) positions.set(places.subarray(2 * index, 2 * index + 2), 3 * index)
  const geometry = new LineGeometry()
  geometry.setPositions(positions)
  // One value a segment: a move has the power with which it ends.
  const values = { travelledStart: distances, travelledEnd: distances.subarray(1) }
  const moves = { power: powers.subarray(1), command: commands.subarray(1) }
  for (const [name, list] of Object.entries({ ...values, ...moves }))
    geometry.setAttribute(name, new InstancedBufferAttribute(list.slice(0, count - 1), 1))

  const material = new LineMaterial({ linewidth: lineWidth, worldUnits: true })
  Object.assign(material.uniforms, uniforms)
  material.vertexShader = shaders.wideLineVertex(material.vertexShader)
  material.fragmentShader = shaders.wideLineFragment(material.fragmentShader)
  material.transparent = true
  return new Line2(geometry, material)
}

async function readPictures(list: string): Promise<PictureEntry[]> {
  try {
    return await readPictureList(list)
  } catch (error) {
    appLogger.warn('the pictures of the preview are missing', error)
    return []
  }
}

/** All of them, or none. */
async function createPictures(entries: readonly PictureEntry[]): Promise<Mesh[]> {
  try {
    return await Promise.all(entries.map(({ url, ...place }) => createPicture(url, place)))
  } catch (error) {
    appLogger.warn('the pictures of the preview are missing', error)
    return []
  }
}

async function createPicture(path: string, { x = 0, y = 0, width, height }: PicturePlace = {}): Promise<Mesh> {
  const bitmap = await readPicture(path)
  const texture = new Texture(bitmap)
  texture.flipY = false
  texture.colorSpace = SRGBColorSpace
  texture.needsUpdate = true
  const w = width ?? bitmap.width
  const h = height ?? bitmap.height
  const picture = new Mesh(new PlaneGeometry(w, h), new MeshBasicMaterial({ map: texture, transparent: true }))
  picture.position.set(x + w / 2, y + h / 2, 0)
  // The whole drawing is turned over, since a job's Y axis points down.
  picture.rotation.x = -Math.PI
  return picture
}
