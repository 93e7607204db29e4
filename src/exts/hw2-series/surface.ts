import { DIRECTION, PROCESSING_MODE as MODE } from '@lathmere/common'
import type { SurfaceGauge, SurfacePoint } from '@lathmere/framework'
import { readyToDrive } from './checks'
import { HIGHEST_FOCUS } from './focus'
import type { Hw2, Hw2Info, Point } from './info'
import { gaugeOf, subTypeOf } from './kinds'
import { gaugeOffset, measureUnderHead } from './measuring'

/** Farthest places of the head for measuring (mm); beside a round piece there is less room. */
const REACH = { camera: { x: 415, y: 232 }, probe: { x: 432, y: 241.4 } }
const ROUND_REACH = { x: 410, y: 240 }
/** Millimetres between the points of the finest grid. */
const PITCH = 10
/** Lowest place under the slats that is measured (mm), by the machine's build. */
const LOWEST = { '001': -42, '004': -60 }

const STEPS: Readonly<Record<string, Point | undefined>> = {
  [DIRECTION.TOP]: { x: 0, y: -1 },
  [DIRECTION.BOTTOM]: { x: 0, y: 1 },
  [DIRECTION.LEFT]: { x: -1, y: 0 },
  [DIRECTION.RIGHT]: { x: 1, y: 0 },
}
const keepWithin = (value: number, highest: number) => Math.min(Math.max(value, 0), highest)
/** Smallest distance by which a place counts as out of reach (mm); less is rounding. */
const BEYOND = 0.1

const reachOf = (info: Hw2Info, mode: string): Point =>
  mode === MODE.LASER_CYLINDER_CURVED_SURFACE ? ROUND_REACH : REACH[gaugeOf(info)]

/** Measures the surface beside the head, where its gauge is. */
async function probeBeside(machine: Hw2, head: Point): Promise<SurfacePoint> {
  const { x, y } = gaugeOffset(machine)
  return { x: head.x + x, y: head.y + y, z: await measureUnderHead(machine) }
}

export const SURFACE: SurfaceGauge<Hw2> = {
  checks: readyToDrive,
  limits(info, mode) {
    const { x, y } = reachOf(info, mode)
    const most = { columns: Math.ceil(x / PITCH), rows: Math.ceil(y / PITCH) }
    return { most, heights: [LOWEST[subTypeOf(info.snCode)], HIGHEST_FOCUS] }
  },
  async open({ driver }) {
    await driver!.switchMode('P_IDLE')
    await driver!.shine('pointing')
  },
  async jog({ driver, info, app }, direction, distance) {
    const from = await driver!.headPlace()
    const step = STEPS[direction] ?? { x: 0, y: 0 }
    const wanted = { x: from.x + step.x * distance, y: from.y + step.y * distance }
    const end = reachOf(info, app.editor.page.mode)
    const place = { x: keepWithin(wanted.x, end.x), y: keepWithin(wanted.y, end.y) }
    await driver!.driveHead(place)
    return wanted.x - place.x >= BEYOND || wanted.y - place.y >= BEYOND
  },
  driveHome: ({ driver }) => driver!.driveHome(),
  async probeCorner(machine) {
    const head = await machine.driver!.headPlace()
    return { head, place: await probeBeside(machine, head) }
  },
  async begin({ driver }) {
    await driver!.switchMode('P_MEASURE')
    await driver!.shine('dark')
  },
  async probe(machine, head) {
    // It rises first: between two points the surface may be higher.
    await machine.driver!.driveHead({ ...head, z: 0 })
    return probeBeside(machine, head)
  },
  async end({ driver }) {
    try {
      await Promise.all([driver!.driveHome(), driver!.shine('usual')])
    } finally {
      await driver!.switchMode('P_IDLE')
    }
  },
}
