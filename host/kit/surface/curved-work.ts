/*
 * Turns flat laser motion into motion over work that is not flat, for a measured surface and for a
 * round piece that turns. Both planners take over `laser` and replace only `bend`, which reads a
 * measurement from the job folder and wraps the given writer in a `SurfaceWriter`. Input that is
 * incomplete ends in a `JobError` before any motion is written.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { laser } from '../laser'
import { isPlainName, JobError, type JobParams, type LaserElement } from '../manifest'
import type { Planner } from '../planner'
import type { Section } from './cylinders'
import { heightMap } from './height-map'
import { RoundPiece } from './round-piece'
import { SurfaceWriter } from './surface-writer'
import { readColumns } from './surfaces'

/** Burns on a measured surface. */
export const surfaceLaser: Planner<LaserElement> = {
  ...laser,
  bend({ manifest: { params }, folder, writer }) {
    const heightAt = heightMap(readColumns(readMeasured(folder, params.surfacePath), 2))
    const headAt = headOver(params)
    // The second axis stays the design's y in micrometres, hence the unit of 1.
    return new SurfaceWriter(writer, {
      unit: 1,
      standAt: (x, y) => ({ second: y, further: { Z: headAt(heightAt(x / 1000, y / 1000)) } }),
    })
  },
}

/** Burns around a measured round piece. */
export const roundLaser: Planner<LaserElement> = {
  ...laser,
  bend({ manifest: { params }, folder, writer }) {
    const { transform, useSameArc } = params
    const sections = JSON.parse(readMeasured(folder, params.cylJsonPath)) as Section[]
    // NaN is stored in JSON as null, which `Number.isFinite` refuses. `RoundPiece` divides by the
    // radius, so zero must not pass.
    const isWhole = sections.every(({ x, y, z, r, from }) => [x, y, z, r, from].every(Number.isFinite) && r > 0)
    if (sections.length < 2 || !isWhole) throw new JobError('the round piece is not measured as a whole')
    if (transform?.[0].targetKey !== 'X' || transform[1]?.targetKey !== 'U')
      throw new JobError('no axis turns the piece')
    return new SurfaceWriter(
      writer,
      new RoundPiece(sections, { rows: transform, headAt: headOver(params), useSameArc }),
    )
  },
}

function readMeasured(folder: string, name: unknown): string {
  if (!isPlainName(name) || !existsSync(join(folder, name))) throw new JobError('the surface is not measured')
  return readFileSync(join(folder, name), 'utf8')
}

/** Position of the head over work of a height in millimetres; hundredths are fine enough for any focus. */
function headOver({ z_base, z_max = Infinity }: JobParams): (height: number) => number {
  if (!Number.isFinite(z_base)) throw new JobError('z_base is no number')
  // Work above `z_max` counts as `z_max` high. With `z_base` 50 and a height of 12.34, 37.66 mm
  // becomes 3766 hundredths, then 37660 µm.
  return (height) => Math.round((z_base! - Math.min(height, z_max)) * 100) * 10
}
