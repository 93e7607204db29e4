/*
 * Tries calibration against a simulated device: the steps of the procedure, the offsets that come
 * of it, and the check that asks for it before a job. The function connect starts a device and
 * attaches a machine to it; a test then shifts the device's carriage, changes its head or opens
 * its lid, and looks at the marks, the stored offsets or the questions. The page is made anew for
 * each test, and closing it also ends the devices registered with it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { HEAD_CODE } from '@lathmere/common'
import { isOutdated, messageServices, passChecks, type Run } from '@lathmere/framework'
import { compareLines, markedOn } from '../../../machines/motion/compare'
import { startNl3Device } from '../../../machines/nl3/nl3-device'
import type { Nl3Machine } from '../../../machines/nl3/nl3-machine'
import { sendDesign, squareDesign, squareOutline } from '../test-job'
import { createTestPage, type TestPage } from '../test-page'
import type { Nl3Form } from './catalogues'
import { calibrated } from './head-guard'
import type { Nl3 } from './info'
import { toRedCross, type Offset } from './offsets'
import { createProcedure } from './screens/calibration/procedure'
import { model } from '.'

let testPage: TestPage
beforeEach(async () => {
  messageServices.showAlarms = () => undefined
  testPage = await createTestPage()
})
afterEach(() => testPage.close())

async function connect(more: object = {}) {
  const simulated = await startNl3Device({ address: `${testPage.block}.2`, timeFactor: Infinity })
  // Registered before anything else can fail, so the device is closed in any case.
  testPage.atEnd(() => simulated.close())
  const { machine, told } = testPage.create(model, { form: { materials: [] }, ...more })
  await testPage.attach(machine, await testPage.lineTo(simulated.machine.address))
  return { machine, told, device: simulated.machine }
}

/** As the user does it: the red cross is brought over the mark, wherever that is. */
async function calibrate(machine: Nl3, device: Nl3Machine, head: 'laser' | 'printer') {
  const { state, make, find } = createProcedure(machine, head)
  // Two thicknesses give two offsets at different distances, between which toRedCross can work out
  // others.
  for (const thickness of [0.5, 3]) {
    device.thickness = thickness
    // Otherwise the bounds below would take in the mark of the round before.
    device.picture.clear()
    await make()
    expect(state.phase).toBe('atButton')
    device.pressStart()
    await expect.poll(() => state.phase).toBe('finding')
    const { left, top, right, bottom } = device.picture.bounds()!
    // Half the sum is the middle of the mark, and the further division by ten turns the picture's
    // units into those of the head: edges at 300 and 320 give 31.
    device.moveHead((left + right) / 20, (top + bottom) / 20)
    await find()
  }
  expect(state.result).toBe('done')
  expect(device.complaints).toEqual([])
}

test('a laser that sits askew burns where the design lies once it is calibrated', async () => {
  const { machine, device } = await connect()
  device.carriage.miss.x = 1
  device.carriage.miss.y = -0.4
  const burn = async () => {
    device.picture.clear()
    const form: Nl3Form = { focalLen: 30 }
    await sendDesign(machine, squareDesign(model, { mode: 'LASER_PLANE', form, x: 60, y: 40 }))
    device.pressStart()
    await expect.poll(() => machine.info.status).toBe('FINISH_PROCESS')
    return markedOn(device.picture)
  }
  // The miss of 1 and -0.4 shows in full before calibration: 60, 40 lands at 61, 39.6.
  expect(compareLines(await burn(), [squareOutline(61, 39.6)])).toEqual({ stray: 0, missing: 0 })
  await calibrate(machine, device, 'laser')
  expect(compareLines(await burn(), [squareOutline(60, 40)])).toEqual({ stray: 0, missing: 0 })

  // A job may have been made before the machine was there.
  machine.update({ offsets: { laser: [], printer: [], active_cut: [] } })
  const page = { mode: 'LASER_PLANE', form: {} }
  // The basis is taken while the machine's info has no offsets. Once the checks have passed, the
  // run no longer fits what is known and counts as outdated.
  const run = { ...(LASER as Run), basis: model.job.basis!(machine.info, page) }
  await passChecks(machine, model.checks.send, { run })
  expect(isOutdated(machine, page, run)).toBe(true)
})

test('an ink head is found where it prints', async () => {
  const { machine, device } = await connect()
  device.fit({ active: 'printer' })
  // The news of a fitted head arrives by itself, so the test waits until the info has it.
  await expect.poll(() => machine.info.active).toBe(HEAD_CODE.PRINTER)
  device.carriage.miss.x = 0.5
  device.carriage.miss.y = -0.3
  await calibrate(machine, device, 'printer')
  // An ink head without records counts as 36, -7 off, and the miss of 0.5, -0.3 makes that 36.5,
  // -7.3. The distances differ by 2.5, as the thicknesses 0.5 and 3 do.
  expect(machine.info.offsets.printer).toEqual([
    { x: 36.5, y: -7.3, z: 26.5 },
    { x: 36.5, y: -7.3, z: 24 },
  ])
})

test('a mark that is not made, not found or not wanted any more leaves the head as it was', async () => {
  const { machine, told, device } = await connect()
  const { state, make, find, repeat, leave } = createProcedure(machine, 'laser')
  // With the lid open no mark is begun: the phase stays at laying and the user is told why.
  device.setPart('lid', false)
  await make()
  expect(state.phase).toBe('laying')
  expect(told.at(-1)).toBe('device.nl2.first_close_gap')
  device.setPart('lid', true)

  device.measuring = 'interrupted'
  device.moveHead(100, 100)
  await make()
  // Kept before the next measurement, which moves the head again.
  const probed = device.axes
  expect(state.phase).toBe('typing')
  expect(state.reason).toBe('device.nl2.measure_error.interrupted')
  device.measuring = 'works'
  // From where it has broken off it goes no farther, and then back to where it had been.
  expect(await machine.driver!.measureHere()).toBe(30)
  expect(probed).toMatchObject({ x: 11, y: 16 })
  expect(device.axes).toMatchObject({ x: 100, y: 100 })

  // With a distance given, as after a failed measurement, the mark is made without measuring.
  await make(30)
  await repeat()
  // Repeating also takes back the mark that waits at the button, so the device must be idle again.
  await expect.poll(() => [state.phase, device.state]).toEqual(['laying', 'idle'])
  await make(30)
  device.pressStart()
  await expect.poll(() => state.phase).toBe('finding')
  // Too far from the mark to be believed: the result is failed and no offset is stored.
  device.moveHead(42.1, 40)
  await find()
  expect(state.result).toBe('failed')
  expect(machine.info.offsets.laser).toEqual([])
  await make(30)
  await leave()
  expect(device.state).toBe('idle')
})

const FOUND: readonly Offset[] = [
  { x: 36.5, y: -7, z: 30 },
  { x: 37.5, y: -6, z: 20 },
]
// At 25, halfway between the records at 30 and 20, the offset is 37, -6.5, and the place is its
// negative. At 33, beyond both, the nearer record holds unchanged. Two records at one distance
// leave nothing to divide by, and the first is used.
test.each([
  [[], 25, { x: -36, y: 7 }],
  [FOUND, 25, { x: -37, y: 6.5 }],
  [FOUND, 33, { x: -36.5, y: 7 }],
  [[FOUND[0], { ...FOUND[1], z: 30 }], 25, { x: -36.5, y: 7 }],
])('an ink head with %j works %i mm over the material at %j', (printer, distance, place) => {
  expect(toRedCross('printer', { laser: [], printer, active_cut: [] }, distance)).toEqual(place)
})

const LASER = { programs: [{ name: '', elements: [] }] }
const CUT = { programs: [{ name: '', elements: [{ params: { processHead: 'ACTIVE_CUT' } }] }] }
const NEW = 'device.nl2.check_need_calibration.new_process_calibration'

test('a head that is new to the machine asks for its calibration, also while it connects', async () => {
  const asked: string[] = []
  let answer = 'no'
  const ask = async ({ title }: { title: string }) => {
    asked.push(title)
    return answer
  }
  const { machine, told, device } = await connect({ ask })
  // Turns a refused check into false, so that a test can compare it.
  const tryWith = (run: object) =>
    passChecks(machine, [calibrated], { run: run as Run }).then(
      () => true,
      () => false,
    )
  expect(await tryWith(LASER)).toBe(true)
  expect(asked).toEqual([])

  device.fit()
  // Answering no lets the job through but doesn't settle the matter: the question returns on
  // connecting.
  expect(await tryWith(LASER)).toBe(true)
  expect(asked.length).toBe(1)
  await model.on!.connected!(machine)
  expect(asked).toHaveLength(2)
  answer = 'yes'
  expect(await tryWith(LASER)).toBe(false)
  expect(machine.info.isCalibrating).toBe(true)
  // Keeping even an empty list of offsets makes the head a known one, so the count of questions
  // stays at three.
  await machine.driver!.headRecords.keep([])
  machine.update({ isCalibrating: false })
  expect(await tryWith(LASER)).toBe(true)
  expect(asked.length).toBe(3)

  // Nothing here calibrates knives.
  device.fit({ active: 'knife' })
  device.fit()
  await expect.poll(() => machine.info.active).toBe(HEAD_CODE.CUT)
  expect(await tryWith(CUT)).toBe(true)
  expect(asked.length).toBe(3)
  // For a knife there is a message instead of a question, and the job may go on. Once the device
  // has calibrated the tool, the message doesn't come again.
  expect(told).toEqual([NEW])
  device.carriage.miss.y = 0.7
  device.carriage.miss.z = 1
  device.calibrateTool()
  await machine.driver!.headRecords.readOffsets()
  expect(await tryWith(CUT)).toBe(true)
  expect(told).toEqual([NEW])
  const type = 'ACTIVE_KNIFE_CUT'
  const place = { mode: 'KNIFE_COMBINE', x: 60, y: 40 }
  await sendDesign(machine, squareDesign(model, { ...place, type, values: { ...model.elements[type], cutValue: 150 } }))
  device.pressStart()
  await expect.poll(() => machine.info.status).toBe('FINISH_PROCESS')
  expect(compareLines(markedOn(device.picture), [squareOutline(60, 40)])).toEqual({ stray: 0, missing: 0 })
})
