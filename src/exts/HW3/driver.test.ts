/*
 * Runs the driver against a simulated machine on the test page's own network. The tests open with
 * connect, which starts a device, lets the test alter it before a line is made, and attaches a
 * machine to it. After that a test acts on the device or the driver and polls until the other side
 * shows the result, since reports arrive in their own time. Storage is replaced before each test
 * and restored after it, so that kept settings don't pass from one to the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messageServices, passChecks } from '@lathmere/framework'
import type { HwMachine } from '../../../machines/hw/hw-machine'
import { startHwDevice } from '../../../machines/hw/hw-device'
import { keepValues } from '../hw2-series/kept-settings'
import { measureQuickly } from '../hw2-series/measuring'
import { createTestPage, type TestPage } from '../test-page'
import { model } from '.'

let testPage: TestPage
beforeEach(async () => {
  messageServices.showAlarms = () => undefined
  const kept = new Map<string, string>()
  // A Map gives undefined for a missing key, where localStorage gives null.
  const getItem = (key: string) => kept.get(key) ?? null
  // Bound, because Map.prototype.set throws when it is called without its map.
  const setItem = kept.set.bind(kept)
  vi.stubGlobal('localStorage', { getItem, setItem })
  testPage = await createTestPage()
})
afterEach(async () => {
  await testPage.close()
  vi.unstubAllGlobals()
})

/**
 * `before` runs while nothing is attached yet, so the first greeting already meets the state that
 * it leaves behind. The device is closed together with the page.
 */
async function connect(version?: string, before?: (device: HwMachine) => void) {
  const device = await startHwDevice({ model: 'HW3', address: `${testPage.block}.2`, timeFactor: Infinity, version })
  testPage.atEnd(() => device.close())
  before?.(device.machine)
  const { machine, told } = testPage.create(model)
  await testPage.attach(machine, await testPage.lineTo(device.machine.address))
  return { machine, told, device: device.machine, driver: machine.driver! }
}

test('without its safety key the head stays where it is, and a job is over', async () => {
  const { machine, told, device, driver } = await connect()
  await driver.driveHead({ x: 100, y: 50 })
  device.turnKey(false)
  await expect.poll(() => told.flat()).toContain('device.hw3.usb_key_lost')
  await expect(passChecks(machine, model.surface!.checks)).rejects.toThrow('refused by usbKey')
  // With `hasKey` false, driveHome returns without asking the common driver, so the head stays at
  // 100, 50.
  await driver.driveHome()
  expect(device.position).toEqual({ x: 100, y: 50 })
  // No job was held when the key went, so its loss was told as a toast and raised no alarm.
  expect(machine.alarms.list).toEqual([])

  device.turnKey(true)
  device.storeJob(() => ({ read: () => null }))
  // The job has to be known here before the key goes: turnKey raises an alarm instead of a toast
  // only while isWorking holds.
  await expect.poll(() => machine.info.status).toBe('BEFORE_START')
  device.turnKey(false)
  await expect.poll(() => machine.alarms.list.map(({ code }) => code)).toEqual(['M53 S0'])
  const restReason = () => model.jobScreen!.restReason!(machine.info)
  expect(restReason()).toBe('device.process.rest_key')
  // Once the key is back, the open lid becomes the reason for the rest.
  device.turnKey(true)
  device.moveLid(true)
  await expect.poll(restReason).toBe('device.process.rest_cover')
  device.fail('AIRPUMP.ELEMENT_ABNORMAL.CUR_LOW', false)
  await expect.poll(() => machine.alarms.list[0].msg).toBe('device.hw3.error.qx31_2_2')
})

test('a machine that keeps its settings and its key to itself is connected all the same', async () => {
  const { machine, device } = await connect(undefined, (older) => {
    delete older.settings.smokeFanSpeed
    older.storeJob(() => ({ read: () => null }), 'a job')
  })
  const known = { status: 'BEFORE_START', taskId: 'a job', hasKey: true }
  expect(machine.info).toMatchObject({ ...known, isLidOpen: false })

  const line = await testPage.lineTo(device.address)
  const { apisOf } = line
  const isSilent = ({ url = '' }) => url === '/config/get' || url.startsWith('/peripheral')
  line.apisOf = (rows) => {
    // These calls never settle, neither with a reply nor with an error. The key is read from
    // '/device/machineInfo', which still answers.
    const silent = rows.filter(isSilent).map(({ name }) => [name, () => new Promise(() => undefined)])
    // The silent calls are spread last, so that they replace the real ones of the same name.
    return { ...apisOf(rows), ...Object.fromEntries(silent) }
  }
  device.moveLid(true)
  await expect.poll(() => machine.info.isLidOpen).toBe(true)
  // Attaching again must come to an end although some replies never do, and must not wipe what is
  // already known, such as the open lid.
  await testPage.attach(machine, line)
  expect(machine.info).toMatchObject({ ...known, isLidOpen: true })
  await machine.driver!.stop()
  expect(device.state).toBe('idle')
})

test('the head is out of the picture before the camera over the bed measures', async () => {
  const { machine, device, driver } = await connect()
  await driver.driveHead({ x: 310, y: 150 })
  // Moves take time from here on, so a photo taken too early would find the head away from the
  // corner.
  device.timeFactor = 10
  const places: unknown[] = []
  // Notes where the head is at the moment of each photo, which is what the test compares at the
  // end.
  vi.spyOn(driver, 'spotPhoto').mockImplementation(async () => {
    places.push(device.position)
    return new Blob()
  })
  machine.app.kit.measurement = async () => '{"z":8}'
  expect(await measureQuickly(machine, { mode: 'LASER_PLANE' })).toEqual({ value: 8 })
  // Without the key driveHome does nothing, so the second photo is taken with the head where
  // moveHead left it, at 50, 50.
  device.turnKey(false)
  await expect.poll(() => machine.info.hasKey).toBe(false)
  device.moveHead(50, 50)
  await measureQuickly(machine, { mode: 'LASER_PLANE' })
  expect(places).toEqual([
    { x: 0, y: 0 },
    { x: 50, y: 50 },
  ])
})

// The two versions lie on either side of BOOST_SINCE: the same wish is dropped for the first and
// kept for the second.
test.each([
  ['40.22.003', 3200],
  ['40.22.004', 6400],
])('software %s speeds up with %d mm/s² when it is asked to hurry', async (version, accel) => {
  const { machine } = await connect(version)
  keepValues(machine, { isXAxisAccelBoost: true })
  // Reading the state is what takes the boost back on older software; the job's parameters are
  // worked out after it.
  await machine.driver!.readState!()
  const page = { mode: 'LASER_PLANE', form: { ...model.forms.LASER_PLANE, thickness: 3 } }
  const job: any = { ...page, area: model.area(machine.info, page) }
  expect(model.job.params!(job, machine.info)).toMatchObject({ accel, focalLen: 22 })
})

test('a lid that was left locked is free as soon as the machine has nothing to burn', async () => {
  const { device, machine } = await connect(undefined, (left) => {
    left.lockLid(true)
    left.storeJob(() => ({ read: () => null }))
  })
  expect(machine.info.status).toBe('BEFORE_START')
  // The greeting left the lock alone because a job was held. `mayBeLocked` stays set, so a line
  // that the machine sends after the stop lets freeLid try again.
  expect(device.isLidLocked).toBe(true)
  device.stop()
  await expect.poll(() => device.isLidLocked).toBe(false)
})

test('the measurement of another application is not disturbed; one that was cut off keeps nobody waiting', async () => {
  const place = { x: 100, y: 50 }
  const { device, driver } = await connect(undefined, (measuring) => {
    measuring.switchMode('P_MEASURE')
    // Not awaited: the drive belongs to the other application, and the test goes on beside it.
    void measuring.drive(place, 9600)
  })
  await driver.greet()
  expect(device.position).toEqual(place)
  expect(await driver.isFree()).toBe(false)

  // Unless the user says so.
  await driver.stop()
  expect(await driver.isFree()).toBe(true)
  // This time the mode is set from here and never ended; a second machine then connects to the
  // same device, finds it free and has the head sent home.
  await driver.switchMode('P_MEASURE')
  const { machine } = testPage.create(model)
  await testPage.attach(machine, await testPage.lineTo(device.address))
  expect(await machine.driver!.isFree()).toBe(true)
  await expect.poll(() => device.position).toEqual({ x: 0, y: 0 })
})
