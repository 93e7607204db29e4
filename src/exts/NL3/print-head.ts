import { BED_SIZE, sleep } from '@lathmere/common'
import { forgetErrand, noteErrand, Unworkable } from '@lathmere/framework'
import { INK_INSET } from './areas'
import { driveHead, raiseHead } from './head-moves'
import { stationOf } from './job/ink'
import type { Nl3Session } from './session'

/** Distance from where the head is cleaned to where it makes room for the hand (mm). */
const RETURN = 20
/** Time until the head is down, and for which it sprays (ms). */
const WAIT = { lowering: 1000, spraying: 3000 }

/** Place where the ink head shows what its nozzles do: where it is cleaned, or where it is. */
export type TestPlace = 'station' | 'here'

/** The name of the test in the browser's note. */
export const INK_TEST = 'ink test'

/** All nozzles of the ink head spray once, onto paper. */
export async function testInk(session: Nl3Session, place: TestPlace): Promise<void> {
  const { machine, calls } = session
  noteErrand(machine, INK_TEST, place)
  try {
    await calls.prepareInk()
    await placeInkHead(session, place)
    await calls.lowerInkHead()
    await sleep(WAIT.lowering)
    await calls.sprayInk()
    await sleep(WAIT.spraying)
  } finally {
    await endInkTest(session, place)
  }
}

/** Brings the head to its station; elsewhere it stays where it is, if there is room for the paper. */
async function placeInkHead(session: Nl3Session, place: TestPlace): Promise<void> {
  const { y: here } = await raiseHead(session)
  if (place === 'station') {
    const { spit_x: x, spit_y: y } = stationOf(session.machine.info)
    await driveHead(session, { x, y })
    return
  }
  const isInside = here >= INK_INSET.up && here <= BED_SIZE.height - INK_INSET.down
  if (!isInside) throw new Unworkable('device.nl2.ink_area_tips')
}

/** The head rises, and makes room for the hand. */
export async function endInkTest(session: Nl3Session, place: TestPlace): Promise<void> {
  const { machine, calls } = session
  try {
    await driveHead(session, { z: 0 })
    if (place === 'station') await driveHead(session, { y: stationOf(machine.info).spit_y - RETURN })
  } finally {
    await calls.endInkTest()
  }
  forgetErrand(machine, INK_TEST)
}
