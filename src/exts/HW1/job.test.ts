/*
 * Runs HW1 jobs against a simulated flatbed device, from the drawn square to the marks it leaves.
 * `connect` starts the device, creates a machine from the model and attaches the two over a link;
 * `design` makes the page to be burnt. The tests drive both ends: they send, pause and cancel
 * through the framework, press the button, move the lid or raise alarms on the device, and then
 * poll until the machine's side has caught up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cancelJob, messageServices, pauseJob, prepareJob, progressOf, type PageForm } from '@lathmere/framework'
import { startFlatbedDevice, type FlatbedDeviceOptions } from '../../../machines/flatbed/flatbed-device'
import { compareLines, markedOn } from '../../../machines/motion/compare'
import type { Flatbed } from '../flatbed/info'
import { forever, sendDesign, squareDesign, squareOutline } from '../test-job'
import { createTestPage, type TestPage } from '../test-page'
import { model } from '.'
import type { Hw1Form } from './catalogues'

let testPage: TestPage
// Each test gets a new page, and with it the address block in which its device is started.
beforeEach(async () => {
  messageServices.showAlarms = () => undefined
  testPage = await createTestPage()
})
afterEach(() => testPage.close())

/**
 * `x` and `y` are places on the canvas, which for a cylinder are not those on the bed.
 */
const design = (mode: string, form: PageForm, x: number, y: number) =>
  squareDesign(model, { mode, form, x, y, customData: { axis: 170 } })

/**
 * The options come last, so a test can replace the endless speed: the one that pauses a job sets
 * `timeFactor` to 0.1 to catch it midway.
 */
async function connect(options: Partial<FlatbedDeviceOptions> = {}) {
  const device = await startFlatbedDevice({
    model: 'HW1',
    address: `${testPage.block}.2`,
    timeFactor: Infinity,
    ...options,
  })
  // Handed to the page right after the start, so that the device is closed even when a later step
  // of the setup throws.
  testPage.atEnd(() => device.close())
  const { machine, told } = testPage.create(model)
  const link = await testPage.attach(machine, await testPage.lineTo(device.machine.address))
  return { machine, told, link, device: device.machine }
}

/**
 * Polls, because the machine's info follows the device only after word has come over the link.
 */
const until = (machine: Flatbed, state: string) => expect.poll(() => machine.info.status).toBe(state)

// In gear 1 a 50 mm cylinder lies at sqrt(33.5² - 20² / 4) = 31.97, so its top is at 30 + 31.97 +
// 25 - 70 = 16.97 mm. The device gets this height as its thickness and must have nothing to
// complain of.
test.each<[string, string, PageForm, number, [x: number, y: number], [x: number, y: number]]>([
  ['on the bed', 'LASER_PLANE', { thickness: 8 }, 8, [70, 50], [70, 50]],
  // The canvas shows the bed turned, and the cylinder's top below the line.
  ['round a cylinder', 'LASER_CYLINDER', { diameter: 50 }, 16.97, [180, 90], [90, 100]],
])('a job is burnt %s where it was drawn, and in focus', async (_, mode, form, height, [x, y], [left, top]) => {
  const { machine, device } = await connect()
  device.thickness = height
  await sendDesign(machine, design(mode, form, x, y))
  await until(machine, 'BEFORE_START')
  device.pressStart()
  await until(machine, 'FINISH_PROCESS')
  expect(device.complaints).toEqual([])
  expect(compareLines(markedOn(device.picture), [squareOutline(left, top)])).toEqual({ stray: 0, missing: 0 })
})

// The serial number must stay the text '0012', since as a number it would lose its zeros. The two
// settings are written through the driver and then asked for anew with `identify`.
test('a machine is known by its number, also when that is all digits', async () => {
  const { machine } = await connect({ serialNumber: '0012', name: '1011' })
  expect(machine.info).toMatchObject({ snCode: '0012', name: '1011', version: '40.15.008', power: 40, workTimes: 0 })
  await machine.driver!.configure!({ purifierTimeout: 60, purifierCheck: false }, '')
  expect(await model.identify(machine.link!)).toMatchObject({ purifierTimeout: 60, purifierCheck: false })
})

// In gear 2 a 20 mm cylinder gives 20 + 17 = 37, less than the gap of 55, so the rollers do not
// hold it. An offset of 5 lifts the 50 mm cylinder to 21.97 mm, above the focus height of 21, and
// the head would have to go to -0.97.
test.each<[string, Hw1Form, check: string]>([
  ['LASER_PLANE', {}, 'focalLen'],
  ['LASER_CYLINDER', {}, 'focalLen'],
  ['LASER_CYLINDER', { gear: 2, diameter: 20 }, 'rollers'],
  ['LASER_CYLINDER', { diameter: 50, zOffset: 5 }, 'height'],
])('in %s a job with %o is refused: nobody knows how high its material lies, or it lies badly', async (...given) => {
  const [mode, form, check] = given
  // No device is attached: the refusal has to come from the page's values alone.
  const { machine } = testPage.create(model)
  await expect(prepareJob(machine, design(mode, form, 180, 90), 'burn', forever)).rejects.toThrow(`by ${check}`)
})

// One machine goes through all of this, so each part starts from the state in which the part
// before left it. Moving a step changes what the later ones check.
test('a job needs a free machine, and is paused, cancelled, dropped with the lid and ended by an alarm', async () => {
  const { machine, device, told, link } = await connect({ timeFactor: 0.1 })
  const page = design('LASER_PLANE', { thickness: 3 }, 20, 20)
  await sendDesign(machine, page)
  // The first job still waits for the button, and that alone makes the machine count as busy.
  await expect(sendDesign(machine, page)).rejects.toThrow('refused by isFree')
  expect(told).toEqual(['device.process.device_is_working'])
  device.pressStart()
  await until(machine, 'START_PROCESS')
  await pauseJob(machine)
  await until(machine, 'PAUSE_PROCESS')
  const restReason = () => model.jobScreen!.restReason!(machine.info)
  expect(restReason()).toBeUndefined()
  device.moveLid(true)
  await expect.poll(restReason).toBe('device.process.rest_cover')
  // The lid is still open when the link is lost, and the reason for the rest must hold on the new
  // link too.
  link.end()
  await testPage.attach(machine, await testPage.lineTo(device.address))
  expect(restReason()).toBe('device.process.rest_cover')
  device.moveLid(false)
  await expect.poll(restReason).toBeUndefined()
  await cancelJob(machine)
  await until(machine, 'IDLE')
  expect(device.state).toBe('idle')
  expect(progressOf(machine).status).toBe('CANCEL_PROCESS')

  // The user is told that it was not sent: so it must not wait for the button.
  const line = machine.link!
  // Bound before the spy takes its place, because the mock calls the real upload. The file does
  // arrive; only the answer is lost, and only once.
  const upload = line.upload.bind(line)
  vi.spyOn(line, 'upload').mockImplementationOnce(async (...given) => {
    await upload(...given)
    throw new Error('no answer')
  })
  await expect(sendDesign(machine, page)).rejects.toThrow('no answer')
  expect(device.state).toBe('idle')

  // Opening the lid on a job that still waits for the button cancels it, just as an alarm does to
  // a running one.
  await sendDesign(machine, page)
  device.moveLid(true)
  await until(machine, 'IDLE')
  expect(progressOf(machine).status).toBe('CANCEL_PROCESS')
  // The reason is told, too, when the machine then falls silent.
  const status = vi
    .spyOn(device, 'status', 'get')
    .mockReturnValueOnce('P_IDLE')
    .mockImplementation(() => {
      throw new Error('silent')
    })
  // The lid is still open from the step before. The refusal has to name it although the device
  // answers just one question about its status.
  await expect(sendDesign(machine, page)).rejects.toThrow('refused by lid')
  status.mockRestore()
  expect(told.at(-1)).toBe('device.hw2.close_gap_process')
  device.moveLid(false)

  await sendDesign(machine, page)
  device.pressStart()
  await until(machine, 'START_PROCESS')
  // A dirty lens ends no job, and other alarms end it without a word.
  device.raise('Wx13')
  await expect.poll(() => machine.alarms.list).toHaveLength(1)
  expect(progressOf(machine).status).toBe('START_PROCESS')
  device.raise('Qx14 4')
  await expect.poll(() => progressOf(machine).status, { timeout: 20_000 }).toBe('CANCEL_PROCESS')
  // The alarm that ended the job heads the list, though the warning was raised first.
  expect(machine.alarms.list.map(({ msg }) => msg)).toEqual(['device.error.qx14_4', 'device.error.wx13_new'])
  // Nothing is left to end: nobody waits for a word.
  await machine.driver!.stop()
  // The two messages are those of the busy machine and the open lid; neither the cancellations nor
  // the alarms added one.
  expect(told).toHaveLength(2)
})
