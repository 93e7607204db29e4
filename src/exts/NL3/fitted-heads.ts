import { HEAD_CODE } from '@lathmere/common'
import { wattsOf } from './heads'
import type { FittedHeads, Nl3Info } from './info'
import { noticeLaser } from './laser-change'
import type { Nl3Session } from './session'

/** The power for elements. Other heads than the stronger lasers leave it as it is. */
function powerFor(code: number, { power }: Nl3Info): Nl3Info['power'] {
  if (code === HEAD_CODE.NO_ACTIVE) return 0
  const watts = wattsOf(code)
  return watts > 5 ? watts : power
}

/** Reads which heads are on the carriage. A second call waits for an answer that is on its way. */
export function readHeads(session: Nl3Session): Promise<FittedHeads> {
  session.readingHeads ??= askForHeads(session).finally(() => {
    session.readingHeads = undefined
  })
  return session.readingHeads
}

async function askForHeads({ machine, calls }: Nl3Session): Promise<FittedHeads> {
  const { active: code, passive, isLocked } = await calls.heads()
  const active = code === HEAD_CODE.ROTATING ? await calls.rotatingTool() : code
  const heads = { active, passive, isLocked: isLocked || !code }
  machine.update({ ...heads, power: powerFor(active, machine.info) })
  noticeLaser(machine).catch((error) => machine.app.log.warn('the laser was not taken over', error))
  return heads
}
