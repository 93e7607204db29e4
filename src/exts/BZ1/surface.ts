import { DIRECTION } from '@lathmere/common'
import { passChecks, type SurfaceGauge } from '@lathmere/framework'
import { clamp } from 'es-toolkit'
import { BED, longestDistance } from './areas'
import { measureChecks, PROBE_CHECKS } from './checks'
import { pointedBy } from './head'
import type { Bz1 } from './info'

/** Most columns and rows of measured points. */
const MOST = 20

const STEPS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  [DIRECTION.TOP]: [0, -1],
  [DIRECTION.BOTTOM]: [0, 1],
  [DIRECTION.LEFT]: [-1, 0],
  [DIRECTION.RIGHT]: [1, 0],
}

/** The head comes to what lies on the bed from above: heights count down from where it is sharp without sinking. */
export const SURFACE: SurfaceGauge<Bz1> = {
  checks: PROBE_CHECKS,
  limits: () => ({
    most: { columns: MOST, rows: MOST },
    spare: 2,
    heights: [-longestDistance(true), 0],
    within: BED,
  }),
  async jog(machine, direction, distance) {
    const { probe, readHead } = machine.driver!
    await readHead()
    const { place } = machine.info
    const [x, y] = STEPS[direction]!
    await probe.drive({
      x: clamp(place.x + x * distance, 0, BED.width),
      y: clamp(place.y + y * distance, 0, BED.height),
    })
    return false
  },
  driveHome: ({ driver }) => driver!.probe.drive({ x: 0, y: 0 }),
  async probeCorner(machine) {
    const { probe, readHead } = machine.driver!
    await readHead()
    const { info } = machine
    const { place: before } = info
    await passChecks(machine, measureChecks(probe.headOver(pointedBy(info, before))))
    return probe.during(before, async () => {
      // Where the cross falls depends on how far the material is.
      const roughly = await probe.distanceFrom(probe.headOver(pointedBy(info, before)))
      const place = pointedBy(info, before, roughly)
      const head = probe.headOver(place)
      return { head, place: { ...place, z: -(await probe.distanceFrom(head)) } }
    })
  },
  begin: ({ driver }) => driver!.probe.begin(),
  async probe({ driver }, head) {
    const { probe } = driver!
    const distance = await probe.distanceFrom(head)
    return { ...probe.placeUnder(head), z: -distance }
  },
  async end({ driver }, first) {
    if (first) await driver!.probe.end(first)
  },
}
