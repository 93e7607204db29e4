import { PROCESSING_EVENT, sleep, toFixedNumber } from '@lathmere/common'
import {
  busy,
  changeShownJob,
  changeSetting,
  connected,
  forgetErrand,
  isLost,
  isWorking,
  noteErrand,
  pageAbout,
  passChecks,
  Refused,
  renewBedPhoto,
  type Check,
  type Link,
} from '@lathmere/framework'
import { jobless } from '../vr/checks'
import {
  askHeight,
  isAsFocused,
  isHeadMoved,
  noteFocus,
  offerFocus,
  FOCUS_TOLERANCE,
  wantedThickness,
  workedThickness,
} from '../vr/focus'
import { intact, resting } from './checks'
import { enclosureClosed } from './enclosure'
import { BY_USER, HeadStopped, HEAD_ON_BED, thicknessAt } from './head'
import { ERRANDS, type Vr3, type Vr3Info } from './info'
import { isHeadBusy } from './state'

/** Upper limit of the head's height (mm). */
const HIGHEST_HEAD = 158
/** Thickest material that fits below the head (mm). */
export const THICKEST_MATERIAL = 145

/** Feeds of the head (mm/min). */
export const SLOW_HEAD_MM_PER_MIN = 300
const FAST_HEAD_MM_PER_MIN = 5000
/** Milliseconds in which a head that was stopped stands still. */
const STOPPING_MS = 300

/** The checks before the head moves. */
export const READY = [connected, busy, ...resting, intact('height')]

const isOnWayHome = (error: unknown) => error instanceof HeadStopped && error.isHoming

/** The machine goes back to rest; it may be lost by now. A head on its way home must get there first. */
async function releaseHead({ driver, app }: Vr3, error?: unknown): Promise<void> {
  const noteFailure = (failure: unknown) => app.log.warn('the machine does not rest', failure)
  const rest = () => driver?.switchMode('P_IDLE').catch(noteFailure)
  if (isOnWayHome(error)) driver?.untilHome().then(rest, noteFailure)
  else await rest()
}

const addressOf = ({ connectIdentity, ip }: Vr3Info) => connectIdentity || ip

/** Ends the search of the host, which looks for the surface. The head goes on to where it was sent last. */
export const endHostSearch = ({ app, info }: Vr3) =>
  app.kit.qx402CoincideMeasure({ urlIp: addressOf(info), action: 'destroyWorker' })

/** A machine that is lost meanwhile waits for its head until somebody ends that. */
async function whileFocusing<T>(machine: Vr3, task: () => Promise<T>): Promise<T> {
  const { link } = machine
  noteErrand(machine, ERRANDS.FOCUS)
  try {
    return await task()
  } finally {
    if (!link!.closed.aborted) forgetErrand(machine, ERRANDS.FOCUS)
  }
}

function tellSuccess(machine: Vr3, message: string): void {
  const { app } = machine
  app.showToast(message, 'success')
  // The camera moves with the head.
  if (app.editor.isPhotoShown) void renewBedPhoto(machine)
}

/** Height of the head in focus on material of this thickness (mm). */
const heightOn = (thickness: number) =>
  toFixedNumber(Math.min(Math.max(thickness, 0), THICKEST_MATERIAL) + HEAD_ON_BED, 3)

/** Brings the head into focus on material of this thickness. Answers whether it is there. */
export function focusOn(machine: Vr3, thickness: number, checks: readonly Check<Vr3>[] = READY): Promise<boolean> {
  const z = heightOn(thickness)
  return changeSetting(
    machine,
    'focus',
    () =>
      whileFocusing(machine, async () => {
        const { driver } = machine
        await driver!.switchMode('P_AUTOFOCUS')
        try {
          await driver!.moveHead({ z, F: FAST_HEAD_MM_PER_MIN })
        } catch (error) {
          await releaseHead(machine, error)
          // A user who has stopped the head knows why it isn't there.
          if (error instanceof HeadStopped) throw new Refused('focus')
          throw error
        }
        tellSuccess(machine, 'device.qx402.focus_success')
      }),
    checks,
  )
}

const isAtHeight = ({ info: { z } }: Vr3, height: number) => !z || Math.abs(z - height) <= FOCUS_TOLERANCE

/** Asks where the head is. */
export const readHeight = (machine: Vr3): Promise<unknown> =>
  askHeight(machine, async () => machine.update({ z: await machine.driver!.height() }))

/** Whether the piece at the machine is that of the open page: a job that waits, or was opened later, may be of another. */
function isOfOpenPage(machine: Vr3): boolean {
  const { app, info } = machine
  if (app.editor.machine !== machine) return false
  const { name, query } = app.router.currentRoute.value
  return name === 'process' ? !query.taskId : info.status !== PROCESSING_EVENT.BEFORE_START
}

/** The user has focused with the keys of the machine: the thickness for which the head stands now is that of the piece. */
export async function followKeys(machine: Vr3): Promise<void> {
  // By the time of the machine's answer he may have turned to another piece.
  const isOfPage = isOfOpenPage(machine)
  await readHeight(machine)
  const { app, info, driver } = machine
  const isWaiting = info.status === PROCESSING_EVENT.BEFORE_START
  // A relief moves the head by itself.
  if (!driver || !info.z || (isWorking(machine) && !isWaiting)) return
  const thickness = thicknessAt(info.z)
  changeShownJob(machine, { thickness })
  if (app.editor.machine !== machine || !isOfPage) return
  app.editor.changePage('thickness', thickness)
  noteFocus(machine)
}

/** The head may have gone elsewhere since the job was made: the user decides what becomes of it. */
export const inFocus: Check<Vr3> = {
  name: 'focus',
  async refuses(machine, about) {
    const { job } = about
    if (!job) return false
    await readHeight(machine)
    const told = workedThickness(machine, job)
    const isOff = typeof told === 'number' ? !isAtHeight(machine, heightOn(told)) : isHeadMoved(machine, job)
    if (!isOff || isAsFocused(machine, job)) return false
    const thickness = wantedThickness(machine, job, thicknessAt)
    return !(await offerFocus(machine, about, {
      thickness,
      focus: () => focusOn(machine, thickness, [connected, jobless]),
      async isThere() {
        await readHeight(machine)
        return isAtHeight(machine, heightOn(thickness))
      },
    }))
  },
}

/** Measures how far the surface is from the focus (mm). */
async function measureSpot({ app: { files, kit }, driver, info }: Vr3): Promise<number> {
  const measurePath = 'camera/spot.png'
  const irJsonPata = 'camera/spot.json'
  await files.write(irJsonPata, await driver!.photoGrid('global_ir'))
  await files.write(measurePath, await driver!.spotPhoto())
  const answer = await kit.qx402Measure({ measurePath, irJsonPata, floatGX: 110, floatGY: 110 })
  const { measure_z: measured } = answer === 'NON' ? {} : JSON.parse(answer)
  if (typeof measured !== 'number') throw new Error('the spot was not seen')
  return measured - (Number(info.globalOffsetZ) || 0)
}

function explainFailure(machine: Vr3): void {
  const { app } = machine
  const href = pageAbout(machine, 'autoFocusTip')
  const link = href ? { labelI18nKey: 'canvas.message.learn_more', href } : undefined
  app.show({ key: 'device.qx402.focusing_fail', type: 'warning', options: { duration: 5000 }, link })
}

/** Brings the head into focus on what lies there, and answers its height. */
async function focusOnSurface(machine: Vr3, signal: AbortSignal): Promise<number> {
  const { app, driver, info } = machine
  await driver!.startSearch()
  signal.throwIfAborted()
  await app.kit.qx402CoincideMeasure({ urlIp: addressOf(info) })
  const z = toFixedNumber((await measureSpot(machine)) + (await driver!.height()), 3)
  // A wrong measurement must not drive the head into the material.
  if (!(z >= 0 && z < HIGHEST_HEAD)) throw new Error(`no height for the head: ${z}`)
  signal.throwIfAborted()
  await driver!.moveHead({ z, F: SLOW_HEAD_MM_PER_MIN })
  return z
}

/** Leaves a machine at rest whose search has failed, or was ended. */
async function leaveSearch(machine: Vr3, error: unknown): Promise<void> {
  const { app, driver } = machine
  const noteFailure = (failure: unknown) => app.log.warn('the search was not ended', failure)
  endHostSearch(machine).catch(noteFailure)
  // Its last move may still be on the way.
  if (!isOnWayHome(error)) await driver?.stopHead().catch(noteFailure)
  await releaseHead(machine, error)
}

async function explainEnd(machine: Vr3, link: Link, error: unknown): Promise<void> {
  const reason = error instanceof HeadStopped ? error.reason : ''
  if (reason === BY_USER) return
  if (reason === 'Gap') machine.update({ lidDialog: 'opened' })
  else if (await isLost(machine, link)) machine.app.showToast('device.measure.measure_fail_disconnect', 'error')
  else explainFailure(machine)
}

async function findSurface(machine: Vr3): Promise<number | undefined> {
  const { app, driver, link } = machine
  const hide = app.show({ key: 'device.common.Automatic_measurement', options: { duration: 0 } })
  machine.update({ isMeasuring: true })
  let z: number
  try {
    z = await driver!.unlessStopped((signal) => focusOnSurface(machine, signal))
  } catch (error) {
    app.log.warn('the material was not measured', error)
    await leaveSearch(machine, error)
    await explainEnd(machine, link!, error)
    return undefined
  } finally {
    machine.update({ isMeasuring: false })
    hide()
  }
  tellSuccess(machine, 'device.measure_guide.auto_measurement_success')
  return thicknessAt(z)
}

/** Has the machine look for the surface of the material, and focus on it. Answers how thick the material is. */
export async function measureThickness(machine: Vr3): Promise<number | undefined> {
  try {
    await passChecks(machine, [connected, enclosureClosed, ...READY])
  } catch (error) {
    if (error instanceof Refused) return undefined
    throw error
  }
  return whileFocusing(machine, () => findSurface(machine))
}

/** Brings the head back to its reference position, when the user has made sure that it can get there. */
export async function findHome(machine: Vr3): Promise<void> {
  const { app } = machine
  try {
    await passChecks(machine, [connected, busy, intact('height')])
  } catch (error) {
    if (error instanceof Refused) return
    throw error
  }
  const answer = await app.ask({
    title: 'device.qx402.rest_note',
    content: 'device.qx402.z_reset',
    yes: 'device.qx402.rest_confirm',
    no: 'device.qx402.rest_cancel',
  })
  if (answer !== 'yes' || !machine.driver) return
  machine.update({ isHoming: true })
  try {
    if (machine.info.isMeasuring || isHeadBusy(machine.info.status)) {
      await machine.driver.stop()
      await sleep(STOPPING_MS)
    }
    await machine.driver.moveHead({ z: HEAD_ON_BED, F: SLOW_HEAD_MM_PER_MIN, isHoming: true })
    if (Math.round(machine.info.z ?? 0) !== HEAD_ON_BED) throw new Error(`the head is at ${machine.info.z}`)
    app.showToast('device.qx402.reset_success')
  } catch (error) {
    app.log.warn('the head has not found its reference position', error)
    if (machine.driver) app.showToast('device.qx402.z_reset_fail', 'warning')
  } finally {
    machine.update({ isHoming: false })
    await releaseHead(machine)
  }
}
