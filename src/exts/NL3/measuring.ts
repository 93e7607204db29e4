import { HEAD_OFFSETS, toFixedNumber } from '@lathmere/common'
import { Unworkable } from '@lathmere/framework'
import { probeOf } from './heads'
import type { Place } from './info'
import type { Nl3Session } from './session'

/** Texts for the errors of the probe, by their numbers. */
const PROBE_ERRORS: Readonly<Record<number, string | undefined>> = {
  4: 'device.nl2.measure_error.too_far',
  6: 'device.nl2.measure_error.interrupted',
  7: 'device.nl2.measure_error.too_close',
}
const BROKEN_OFF = 6
/** Least distance that counts (mm): measured roughly, the head may seem to stand in the material. */
const LEAST = -1

/** Place of the head, or the one from which it had come when it broke off a measurement there. */
async function placeBeforeMeasuring({ calls, brokenOff }: Nl3Session): Promise<Place> {
  const place = await calls.headPlace()
  const isThere = brokenOff && Math.hypot(place.x - brokenOff.at.x, place.y - brokenOff.at.y) < 0.1
  return isThere ? brokenOff.from : place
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
  const place = await placeBeforeMeasuring(session)
  const { x, y } = where ?? place
  const at = { x: toFixedNumber(x + probe.x, 3), y: toFixedNumber(y + probe.y, 3) }
  let error = 0
  try {
    await calls.driveHead({ data: at })
    const reading = await calls.measure()
    error = reading.error
    if (PROBE_ERRORS[error]) throw new Unworkable(PROBE_ERRORS[error])
    const distance = toFixedNumber(reading.value / 10 - offset, 1)
    if (!(distance >= LEAST)) throw new Unworkable(PROBE_ERRORS[7]!)
    if (distance > reach) throw new Unworkable(PROBE_ERRORS[4]!)
    return Math.max(distance, 0)
  } finally {
    // A head that has broken off must not drive before somebody has looked.
    session.brokenOff = error === BROKEN_OFF ? { at, from: place } : undefined
    if (!session.brokenOff) await calls.driveHead({ data: place })
  }
}
