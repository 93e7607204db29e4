import { orAborted, sleep } from '@lathmere/common'
import {
  changeSetting,
  connected,
  forgetErrand,
  noteErrand,
  unlessSilent,
  writeConfig,
  type Check,
} from '@lathmere/framework'
import { isEqual } from 'es-toolkit'
import type { LightSource } from '../vr/light'
import { patternProgram, type Place } from './calibration-pattern'
import { CAMERA } from './camera'
import { VR3_CHECKS } from './checks'
import { READY, SLOW_HEAD_MM_PER_MIN } from './focus'
import { HEAD_ON_BED } from './head'
import { ERRANDS, type Vr3, type Vr3Driver, type Vr3Info } from './info'

/** Distance of each light source's cross from its place (mm); y points away from the user. */
export type Offsets = Readonly<Record<LightSource, Place>>
/** Largest offset that the machine takes (mm). */
export const LARGEST_OFFSET = 5

/**
 * Heights of the head, and how near it has to be: over the paper that the pattern is burnt on, and over the bare bed.
 */
const OVER_PAPER = { z: 8.3, near: 0.1 }
const OVER_BED = { z: HEAD_ON_BED, near: 0.5 }
/** Milliseconds until other offsets hold. */
const TAKING_OVER = 1000
const MIDDLE = { x: 110, y: 110 }

const FAILED = 'device.qx402.red_blue_text.operation_failed'

const offsetText = (offset?: Place) => (offset ? `X${-offset.x || 0}Y${offset.y.toFixed(1)}` : 'X0Y0')

/** The offsets as the machine keeps them. Without any the light sources burn as they were built in. */
const written = (offsets?: Offsets) => ({
  laserOffsetRed: `M531${offsetText(offsets?.red)}R`,
  laserOffsetBlue: `M531${offsetText(offsets?.blue)}B`,
})

const hasNoOffsets = ({ laserOffsetRed, laserOffsetBlue }: Partial<Vr3Info>): boolean =>
  isEqual({ laserOffsetRed, laserOffsetBlue }, written())

/**
 * Asks before a job while somebody else calibrates the light sources: until he is done they burn beside the design, and
 * the machine calls itself idle.
 */
export const lightsMeet: Check<Vr3> = {
  name: 'lightsMeet',
  async refuses(machine, { signal }) {
    const { driver, info, app } = machine
    const told = driver && (await unlessSilent(machine, driver.readOffsets()))
    if (!told || !hasNoOffsets(told) || hasNoOffsets(info)) return false
    const question = {
      content: 'device.qx402.calibrated_now',
      yes: 'device.process.edge_collision_prompt_confirm',
      no: 'device.modal.cancel',
    }
    return (await app.ask(question, signal)) !== 'yes'
  },
}

/** Sets the offsets, gets ready to point, and shows with both beams where they meet. */
function setUp(
  machine: Vr3,
  offsets: Offsets | undefined,
  getReady: (driver: Vr3Driver) => Promise<unknown>,
): Promise<boolean> {
  async function step(signal: AbortSignal) {
    // Not that of a later connection, with which the calibration is over.
    const driver = machine.driver!
    await driver.configure(written(offsets), 'laserOffset')
    signal.throwIfAborted()
    await orAborted(getReady(driver), signal)
    await driver.pointAt(MIDDLE, signal)
  }
  return changeSetting(machine, 'laserOffset', () => machine.driver!.calibrate(step), READY, FAILED)
}

const moveTo = (height: typeof OVER_BED) => (driver: Vr3Driver) =>
  driver.moveHead({ ...height, F: SLOW_HEAD_MM_PER_MIN, isHoming: true })

/** The offsets that held before this calibration; nothing when it is the first one. */
const offsetsBefore = ({ info: { secondOffsetFlag, laserOffsetRed, laserOffsetBlue } }: Vr3) =>
  secondOffsetFlag === false ? undefined : { laserOffsetRed, laserOffsetBlue }

/** Gets ready to burn the pattern as the light sources were built in. */
export function prepareForPattern(machine: Vr3): Promise<boolean> {
  noteErrand(machine, ERRANDS.CALIBRATION, offsetsBefore(machine))
  return setUp(machine, undefined, moveTo(OVER_PAPER))
}

export const applyOffsets = (machine: Vr3, offsets: Offsets): Promise<boolean> =>
  setUp(machine, offsets, moveTo(OVER_BED))

/** Takes the offsets away before the pattern is burnt again. */
export const clearOffsets = (machine: Vr3): Promise<boolean> => setUp(machine, undefined, () => sleep(TAKING_OVER))

/** The machine then waits for its button. */
export function sendPattern(machine: Vr3): Promise<boolean> {
  function send() {
    const { calibrate, takeProgram } = machine.driver!
    return calibrate((signal) => takeProgram(patternProgram(machine.info), signal))
  }
  return changeSetting(machine, 'pattern', send, VR3_CHECKS.send)
}

/** The bed from above, ten pixels a millimetre; nothing when the user was told that it failed. */
export async function photographPattern(machine: Vr3): Promise<Blob | undefined> {
  const { app } = machine
  let straight: Blob | undefined
  await changeSetting(
    machine,
    'photo',
    async () => {
      const { photo, grid } = await CAMERA.take(machine, {})
      const path = 'camera/pattern.jpg'
      await app.files.write(path, photo)
      straight = await app.files.readBlob(await CAMERA.straighten(app, app.files.getPath(path), grid, 0))
    },
    [connected],
    'device.status.take_picture_fail',
  )
  return straight
}

/** Keeps the offsets. From now on the machine does not ask for a calibration any more. */
export async function finishCalibration(machine: Vr3, offsets: Offsets): Promise<boolean> {
  const failure = 'device.setting.cut_press_fail'
  const isDone = await writeConfig(machine, { secondOffsetFlag: true }, { checks: [connected], failure })
  if (!isDone) return false
  machine.update(written(offsets))
  noteErrand(machine, ERRANDS.CALIBRATION)
  await endCalibration(machine)
  machine.app.showToast('device.qx402.red_blue_text.calibration_finish')
  return true
}

/** A machine that is lost, or does not listen, ends the calibration with its next connection. */
async function endCalibration(machine: Vr3, offsets?: object): Promise<void> {
  const end = () => machine.driver!.endCalibration(offsets)
  const isOver = await changeSetting(machine, 'calibration', end, [], 'device.process.cancel_not_confirmed')
  if (isOver) forgetErrand(machine, ERRANDS.CALIBRATION)
}

/** Jobs would be burnt beside their design: the machine gets back what it had before. */
export async function giveUpCalibration(machine: Vr3): Promise<void> {
  if (machine.driver) await endCalibration(machine, offsetsBefore(machine))
}
