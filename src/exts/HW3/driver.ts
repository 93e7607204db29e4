/*
 * Builds the driver on that of its predecessor: what is spread from `common` holds unless a member
 * after it takes its place. All parts share one session, through which they act on each other.
 * Greeting marks the lid as possibly locked, and later reports retry the unlocking; sending leaves
 * a controller there, by which a lost key ends the transfer.
 */
import { unlessSilent, type Job, type Link, type Run, type Transfer } from '@lathmere/framework'
import { pick } from 'es-toolkit'
import type { Hw3, Hw3Driver } from './info'
import { freeLid, lockLid } from './lid-lock'
import { readLine } from './reports'
import { openSession, type Hw3Session } from './session'
import { canBoost } from './settings'

/** Connects as its predecessor does, with a safety key and accessories. */
export function connect(machine: Hw3, link: Link): Hw3Driver {
  const session = openSession(machine, link)
  const { calls, accessories, common } = session
  return {
    ...common,
    accessories,
    read: (line) => readLine(session, line),
    readState: () => readState(session),
    greet: () => greet(session),

    send: (job, run, transfer) => sendWithKey(session, job, run, transfer),
    start: () => calls.start(),
    // Our own reservation counts as free, without asking the machine.
    isFree: async () => session.isReserved || common.isFree(),
    async switchMode(mode) {
      await common.switchMode(mode)
      // Set only after the switch has succeeded; any mode other than 'P_WORK_BUSY' ends the
      // reservation.
      session.isReserved = mode === 'P_WORK_BUSY'
    },
    // An unknown key, undefined, doesn't hold the head back; only false does.
    driveHome: async () => machine.info.hasKey !== false && common.driveHome(),
    lockLid: (isLocked) => lockLid(session, isLocked),
    // It passes none on to its accessories.
    firmware: pick(common.firmware ?? {}, ['updateFirmwareHandshake', 'updateFirmware']),
  }
}

async function readState({ machine, calls, common }: Hw3Session): Promise<void> {
  const readKey = async () => machine.update({ hasKey: await calls.hasKey() })
  await Promise.all([unlessSilent(machine, readKey()), common.readState?.()])
  // Has to follow both reads, which may bring in the version and the kept wish.
  if (!canBoost(machine)) machine.update({ isXAxisAccelBoost: false })
}

async function greet(session: Hw3Session): Promise<void> {
  // Must precede freeLid, which otherwise returns at once.
  session.mayBeLocked = true
  freeLid(session)
  await session.common.greet()
  await session.accessories.refresh()
}

/** Sends a job, unless the safety key is taken out meanwhile. */
async function sendWithKey(session: Hw3Session, job: Job, run: Run, transfer: Transfer): Promise<void> {
  session.upload = new AbortController()
  // Either the caller or a lost key can end the transfer.
  const signal = AbortSignal.any([transfer.signal, session.upload.signal])
  await session.common.send(job, run, { ...transfer, signal })
}
