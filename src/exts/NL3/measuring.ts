import { HEAD_OFFSETS, toFixedNumber } from '@lathmere/common'
import { Unworkable } from '@lathmere/framework'
import { driveHead, raiseHead } from './head-moves'
import { HEADS, probeOf } from './heads'
import type { HeadPlace, Place } from './info'
import { stationOf } from './job/ink'
import type { Nl3Session } from './session'

/** Texts for the errors of the probe, by their numbers. */
const PROBE_ERRORS: Readonly<Record<number, string | undefined>> = {
  4: 'device.nl2.measure_error.too_far',
  6: 'device.nl2.measure_error.interrupted',
  7: 'device.nl2.measure_error.too_close',
}
const BROKEN_OFF = 6
/** Least distance that counts (mm): measured roughly, the head may seem to stand in the material. */
const LEAST_DISTANCE = -1

const isOver = (place: Place, other: Place) => Math.hypot(place.x - other.x, place.y - other.y) < 0.1

/** Raises the head, and answers where it was: at last, or before it broke off a measurement there. */
async function leavePlace(session: Nl3Session): Promise<HeadPlace> {
  const { brokenOff } = session
  const place = await raiseHead(session)
  return brokenOff && isOver(place, brokenOff.at) ? brokenOff.from : place
}

/** Brings the head back over its place. An ink head that was in its cap sinks into it again: open nozzles dry. */
async function returnTo(session: Nl3Session, { x, y, z }: HeadPlace): Promise<void> {
  const { info } = session.machine
  const { spit_x, spit_y } = stationOf(info)
  const wasCapped = z > 0 && HEADS.PRINTER.codes.includes(info.active) && isOver({ x, y }, { x: spit_x, y: spit_y })
  await driveHead(session, { x, y })
  // No deeper than it was: thick material may lie there.
  if (wasCapped) await driveHead(session, { z })
}

/**
 * Measures the distance from the fitted head to the material (mm), at a place on the bed or where the head is. The
 * probe is brought to where the red cross is, and the head back afterwards.
 */
export async function measureHeight(session: Nl3Session, where?: Place): Promise<number> {
  const { machine, calls } = session
  if (await calls.attitude()) throw new Unworkable('device.error.err_incline.title')
  const { touch_to_redCross: probe } = HEAD_OFFSETS
  const { reach, offset } = probeOf(machine.info)!
  const place = await leavePlace(session)
  const { x, y } = where ?? place
  const at = { x: toFixedNumber(x + probe.x, 3), y: toFixedNumber(y + probe.y, 3) }
  let error = 0
  try {
    await driveHead(session, at)
    const reading = await calls.measure()
    error = reading.error
    if (PROBE_ERRORS[error]) throw new Unworkable(PROBE_ERRORS[error])
    const distance = toFixedNumber(reading.value / 10 - offset, 1)
    if (!(distance >= LEAST_DISTANCE)) throw new Unworkable(PROBE_ERRORS[7]!)
    if (distance > reach) throw new Unworkable(PROBE_ERRORS[4]!)
    return Math.max(distance, 0)
  } finally {
    // A head that has broken off must not drive before somebody has looked.
    session.brokenOff = error === BROKEN_OFF ? { at, from: place } : undefined
    if (!session.brokenOff) await returnTo(session, place)
  }
}
