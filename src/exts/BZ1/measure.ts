import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { driverOf, passChecks, tellMeasured, tellMeasuring, type Page } from '@lathmere/framework'
import { measureChecks, MOVE_CHECKS } from './checks'
import { lastPointedAt, pointedBy, type Point } from './head'
import { readHead } from './head-moves'
import type { Bz1, Bz1Driver, Bz1Info } from './info'
import type { Probe } from './probe'
import type { Bz1Session } from './session'

/** Has the probe find how far the head has to sink, and tells the user how it goes. Nothing when that failed. */
export const measureDistance = (machine: Bz1, place?: Point): Promise<number | undefined> =>
  tellMeasuring(machine, () => tellMeasured(machine, async () => driverOf<Bz1Driver>(machine).distanceTo(place)))

/** What is round is measured at its top, as it is burnt there. Along the piece the place of the head counts. */
function placeToMeasure(info: Bz1Info, { mode, form }: Page): Point {
  const { x, y } = pointedBy(info, info.place, form.focalLength)
  return { x, y: mode === MODE.LASER_CYLINDER ? lastPointedAt(info, form.focalLength).y : y }
}

/** Measures how far the head has to sink until the material at a place, or under the pointer, is in focus. */
export async function distanceTo(session: Bz1Session, probe: Probe, point?: Point): Promise<number> {
  const { machine } = session
  const { editor } = machine.app
  await readHead(session)
  const { info } = machine
  const head = probe.headOver(point ?? placeToMeasure(info, editor.page))
  // There may be no arrows yet: they come after the first measurement.
  await passChecks(machine, measureChecks(head, point ? undefined : 'device.bz1.push_head_over_material'))
  return probe.during(info.place, () => probe.distanceFrom(head))
}

/** Brings a probe that hangs out back to its rest. */
export async function resetProbe(session: Bz1Session, probe: Probe): Promise<void> {
  // That brings it back, too.
  if (probe.isMeasuring) return
  const { machine } = session
  await passChecks(machine, MOVE_CHECKS)
  await readHead(session)
  await probe.during(machine.info.place, async () => undefined)
}
