import { PROCESSING_EVENT, raceWithTimeout } from '@lathmere/common'
import { awaitErrand, awaitsButton } from '@lathmere/framework'
import { hasRedDot } from './info'
import { WAITING } from './job-stream'
import { lightPowerOf, noteLightOff, quenchLight } from './light-spot'
import type { TkSession } from './session'
import { WORD } from './words'

/** Milliseconds in which a machine has switched off the light by which it points. */
const POINTING_LIMIT = 2000

/** Has a machine point at nothing. A head with a dot of its own never points by its beam. */
async function endPointing(session: TkSession): Promise<void> {
  if (hasRedDot(session.machine.info)) await session.way.say('M97 S0')
  await quenchLight(session)
}

/** Asks the machine what it does, and switches off the light of one that is idle. */
export async function readState(session: TkSession): Promise<void> {
  const { machine, way, speech, silent, read } = session
  const { info, app } = machine
  machine.update({ lightPower: lightPowerOf(speech.process, info) })
  if (speech.needsKey) machine.update({ isUsbKeyLock: await way.hasKey() })
  // A machine says only that it is busy; how its job was left stands in the list of jobs. The machine is asked last:
  // a job that ends meanwhile must not seem to go on for ever.
  const job = await app.tasks.running(info.snCode)
  const isIdle = await way.isIdle()
  if (silent) silent.wasIdle = isIdle
  if (!isIdle) {
    read(job?.currentStatus === PROCESSING_EVENT.PAUSE_PROCESS ? WORD.PAUSED : WORD.WORKING_OFFLINE)
    return
  }
  // One that doesn't take it can be used all the same.
  await raceWithTimeout(endPointing(session), POINTING_LIMIT).catch((error) =>
    app.log.warn('the light may still be on', error),
  )
  noteLightOff(machine)
  machine.update({ isFraming: false })
  // It is idle, too, while a job waits on its card.
  if (!awaitsButton(machine)) return
  read(WORD.PREPARED)
  // A page that gives way to another one asks, too, and doesn't wait for it any more.
  if (!machine.driver && !way.isSerial) awaitErrand(machine, WAITING)
}
