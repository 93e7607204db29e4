import { toFixedNumber } from '@lathmere/common'
import { awaitRest, type Report } from '@lathmere/framework'
import type { HeadPlace, Place } from './info'
import type { Nl3Session } from './session'

/** Speed of the head when the user moves it (mm/min). */
const JOG_PACE = 6000

/** The bed's place below the red cross, in tenths of a millimetre. */
const shownPlace = ({ x, y }: Place): Place => ({ x: toFixedNumber(x, 1), y: toFixedNumber(y, 1) })

/** The place that a report tells. */
export function placeIn({ info }: Report): Place | undefined {
  const { x, y } = (typeof info === 'string' ? {} : info) as Record<string, unknown>
  return typeof x === 'number' && typeof y === 'number' ? shownPlace({ x, y }) : undefined
}

async function readPlace({ machine, calls }: Nl3Session): Promise<void> {
  machine.update({ place: shownPlace(await calls.headPlace()) })
}

/** Reads where the red cross is, and has the machine report it from then on. */
export async function followHead(session: Nl3Session): Promise<void> {
  try {
    await session.calls.followHead()
    await readPlace(session)
  } catch (error) {
    session.machine.app.log.warn('nobody knows where the head is', error)
  }
}

/** Drives the head to a place, and ends when it has arrived. Axes that are left out stay. */
export async function driveHead({ calls }: Nl3Session, place: Partial<HeadPlace>): Promise<void> {
  // After arrows the machine takes places for ways.
  await calls.obey({ params: { cmd: 'G90' } })
  await calls.driveHead({ data: place })
}

/** Raises a head that is down, as an ink head in its cap is: it must not go sideways there. Answers where it was. */
export async function raiseHead(session: Nl3Session): Promise<HeadPlace> {
  const place = await session.calls.headPlace()
  if (place.z !== 0) await driveHead(session, { z: 0 })
  return place
}

/** Drives the head over a place on the bed. */
export async function moveHead(session: Nl3Session, place: Place): Promise<void> {
  await raiseHead(session)
  await driveHead(session, place)
}

/** Drives the head some millimetres along an axis. It may still be on its way when the machine answers. */
export async function jog(session: Nl3Session, axis: keyof Place, way: number): Promise<void> {
  session.isHeadUnderway = true
  await raiseHead(session)
  await session.calls.obey({ params: { cmd: `G91${axis.toUpperCase()}${way}F${JOG_PACE}` } })
}

/** Drives the head to its origin. */
export async function goHome(session: Nl3Session): Promise<void> {
  session.isHeadUnderway = true
  await raiseHead(session)
  await session.calls.findHome()
}

/**
 * Takes over where the head is, for what is made now counts from there. One that the user has moved must stand still
 * first; false when it goes on moving.
 */
export async function awaitHead(session: Nl3Session): Promise<boolean> {
  const { machine, calls } = session
  if (session.isHeadUnderway) {
    const place = await awaitRest(calls.headPlace)
    if (!place) return false
    session.isHeadUnderway = false
    machine.update({ place: shownPlace(place) })
    return true
  }
  try {
    await readPlace(session)
  } catch (error) {
    // The machine's reports have told it, too.
    machine.app.log.warn('the place of the head', error)
  }
  return true
}
