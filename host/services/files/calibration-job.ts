import { join } from 'node:path'
import type { HostContext, HostMethod } from '../../bridge/service'
import { replaceFile } from '../../files/replace-file'
import type { Manifest } from '../../kit/manifest'

interface Calibration {
  /** Watts of the laser. */
  power: number | string
  /** Height at which the beam is sharp. */
  focalLen: number
  offsetX: number
  offsetY: number
}

const FOLDER = 'task/calibration'
const MANIFEST = 'manifest.json'
const MARK_SPEED_MM_PER_MIN = 3000
/** Tenths of a percent that mark wood with a laser of 10 W; stronger ones need less. */
const POWER_AT_10_WATTS = 300

/** Crosses in the corners of a square in the middle of the bed: far apart, so that small errors show. */
export const MARK_DISTANCE = 200
export const MARK_ARM = 5
const CENTRES = [50, 50 + MARK_DISTANCE].flatMap((x, _, places) => places.map((y) => [x, y]))
const PATTERN = CENTRES.map(
  ([x, y]) => `M${x - MARK_ARM} ${y}H${x + MARK_ARM}M${x} ${y - MARK_ARM}V${y + MARK_ARM}`,
).join('')

/** The job that burns the marks by which a photo of the bed is put in its place. */
export function calibrationMethods({ resolvePath }: HostContext): Record<string, HostMethod> {
  return {
    async configureCorrectGcodeManifest({ power, focalLen, offsetX, offsetY }: Calibration) {
      const watts = Number(power) || 10
      const blockConfig = JSON.stringify({ powerFactor: 1, isVector: true })
      const element = {
        id: 'calibration',
        filename: 'marks.svg',
        type: 'VECTOR',
        power: Math.min(1000, Math.round((POWER_AT_10_WATTS * 10) / watts)),
        speed: MARK_SPEED_MM_PER_MIN,
        head: `\n# VECTOR\nG90\n# blockConfig=${blockConfig}\n`,
        z: focalLen,
        tail: '',
      }
      const transform = [
        { originalKey: 'P1', targetKey: 'X', factor: 1, offset: offsetX },
        { originalKey: 'P2', targetKey: 'Y', factor: 1, offset: offsetY },
      ]
      const manifest: Manifest = { head: '', tail: '', params: { transform, sinksOverWork: true }, elements: [element] }
      const folder = resolvePath(FOLDER, 'write')
      await replaceFile(join(folder, element.filename), `<svg viewBox="0 0 300 300"><path d="${PATTERN}"/></svg>`)
      await replaceFile(join(folder, MANIFEST), JSON.stringify(manifest))
      return { relateOriginalDataFoler: FOLDER, relateGcodePath: `${FOLDER}/gcode.txt`, manifestName: MANIFEST }
    },
  }
}
