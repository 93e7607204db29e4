/*
 * Drives the model's driver against a simulated machine and checks what the device did, not only
 * what the driver answered. Each test gets a page of its own, and `connect` joins a fresh device
 * to it. Where the driver answers before the head arrives, or a report must come in first, the
 * tests poll; where it ends on arrival, they compare at once. `sleep` is mocked to end
 * immediately, save for one call that is made to hang.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HEAD_CODE, sleep } from '@lathmere/common'
import { messageServices } from '@lathmere/framework'
import { startNl3Device } from '../../../machines/nl3/nl3-device'
import { createTestPage, type TestPage } from '../test-page'
import { areaOf } from './areas'
import type { Nl3Driver } from './info'
import { model } from '.'

// Nobody waits here until the head is down.
vi.mock(import('@lathmere/common'), async (original) => ({
  ...(await original()),
  sleep: vi.fn(async () => undefined),
}))

let testPage: TestPage
beforeEach(async () => {
  messageServices.showAlarms = () => undefined
  testPage = await createTestPage()
})
afterEach(() => testPage.close())

/**
 * The driver is there only after `attach`, which is why it is read last. The device is closed
 * together with the page.
 */
async function connect() {
  const simulated = await startNl3Device({ address: `${testPage.block}.2`, timeFactor: Infinity })
  testPage.atEnd(() => simulated.close())
  const { machine } = testPage.create(model, { form: { materials: [] } })
  await testPage.attach(machine, await testPage.lineTo(simulated.machine.address))
  return { machine, driver: machine.driver!, device: simulated.machine }
}

test('places are marked with the red cross until the safety key is pulled', async () => {
  const { machine, driver, device } = await connect()
  const points: unknown[] = []
  // Not awaited yet: the promise settles only when the marking ends, and the signal given here
  // never aborts.
  const marking = driver.markPoints((point) => points.push(point), new AbortController().signal)
  await expect.poll(() => device.isMarking).toBe(true)
  device.moveHead(120, 80)
  device.pressStart()
  await expect.poll(() => points.at(-1)).toEqual({ x: 120, y: 80 })
  expect(machine.info.place).toEqual({ x: 120, y: 80 })
  device.setPart('key', false)
  // Only the pulled key can have ended this, so a marking that missed it would hang here until the
  // test times out.
  await marking
  expect(device.isMarking).toBe(false)

  // Who has no key in it may mark all the same, and its button starts jobs again when the page is loaded anew.
  void driver.markPoints((point) => points.push(point), new AbortController().signal)
  await expect.poll(() => device.isMarking).toBe(true)
  device.moveHead(60, 30)
  device.pressStart()
  await expect.poll(() => points.at(-1)).toEqual({ x: 60, y: 30 })
  expect(device.isMarking).toBe(true)
  // A second page on the same device stands for the reload. The first marking is still running, so
  // it must be the new connection that frees the button.
  await testPage.attach(
    testPage.create(model, { form: { materials: [] } }).machine,
    await testPage.lineTo(device.address),
  )
  expect(device.isMarking).toBe(false)
})

test('the head is driven step by step and home', async () => {
  const { driver, device } = await connect()
  await driver.jog('x', 20)
  await driver.jog('y', 20)
  await driver.jog('x', -5)
  // Ways add up: 20 - 5 = 15 on x, 20 on y. `jog` answers before the head has arrived, hence the
  // poll.
  await expect.poll(() => device.axes).toMatchObject({ x: 15, y: 20 })
  await driver.goHome()
  await expect.poll(() => device.axes).toMatchObject({ x: 0, y: 0 })
})

test('after an arrow the head drives to places, and not by ways', async () => {
  const { driver, device } = await connect()
  await driver.jog('x', 20)
  await driver.moveHead({ x: 100, y: 50 })
  // Had the place been taken for a way, x would be 20 + 100 = 120. No poll is needed, since
  // `moveHead` ends on arrival.
  expect(device.axes).toEqual({ x: 100, y: 50, z: 0 })
  await driver.jog('y', 20)
  await expect.poll(() => device.axes.y).toBe(70)
  await driver.measureHere()
  // The arrow led y from 50 to 70, and the measurement has to take place there and leave the head
  // there, not at the 50 of the last `moveHead`.
  expect(device.axes).toEqual({ x: 100, y: 70, z: 0 })
})

/** As a print leaves it. */
const CAP = { x: 5, y: 290, z: 20 }

// Each row holds the drive and the axes at its end. The arrow starts from the cap, so x becomes 5
// + 20 = 25 while y stays at 290; only the measurement goes back down to z 20.
test.each<[string, (driver: Nl3Driver) => Promise<unknown>, end: object]>([
  ['for a measurement, and back into it', (driver) => driver.measureAt({ x: 100, y: 100 }), CAP],
  ['for a mark', (driver) => driver.moveHead({ x: 40, y: 40 }), { x: 40, y: 40, z: 0 }],
  ['for an arrow', (driver) => driver.jog('x', 20), { x: 25, y: 290, z: 0 }],
  ['for the way home', (driver) => driver.goHome(), { x: 0, y: 0, z: 0 }],
])('after a print the ink head leaves its cap upwards %s', async (_, drive, end) => {
  const { machine, driver, device } = await connect()
  device.fit({ active: 'printer' })
  await expect.poll(() => machine.info.active).toBe(HEAD_CODE.PRINTER)
  // Sideways first and down second, for a lowered head must not travel across the bed.
  await device.goTo({ x: CAP.x, y: CAP.y })
  await device.goTo({ z: CAP.z })
  await drive(driver)
  await expect.poll(() => device.axes).toEqual(end)
  // The end alone would not show a head that was dragged sideways out of its cap; the device's
  // complaints do.
  expect(device.complaints).toEqual([])
})

test('the ink head sprays at its station or where it stands, but not beside the paper', async () => {
  const { driver, device } = await connect()
  device.fit({ active: 'printer' })
  const sprayed = vi.spyOn(device, 'spit')
  await driver.testInk('station')
  expect(device.axes).toEqual({ x: 5, y: 270, z: 0 })
  expect(device.isCleaning).toBe(false)
  device.moveHead(100, 100)
  await driver.testInk('here')
  expect(sprayed).toHaveBeenCalledTimes(2)
  device.moveHead(100, 5)
  await expect(driver.testInk('here')).rejects.toThrow('ink_area_tips')
  // Still the two sprays from before: a refused test must not spray at all.
  expect(sprayed.mock.calls.length).toBe(2)
  expect(device.isCleaning).toBe(false)

  // The page goes while the head is down.
  vi.mocked(sleep).mockReturnValueOnce(new Promise(() => undefined))
  // With `sleep` hanging, this test of the ink stops halfway and never cleans up after itself. The
  // page attached next has to raise the head and end the cleaning.
  void driver.testInk('station')
  await expect.poll(() => device.isCleaning).toBe(true)
  await testPage.attach(
    testPage.create(model, { form: { materials: [] } }).machine,
    await testPage.lineTo(device.address),
  )
  expect(device.axes).toEqual({ x: 5, y: 270, z: 0 })
  expect(device.isCleaning).toBe(false)
})

// Adding ink to the knife moves the start from 2.5, 2.5 to 4, 13, while the end stays at 297.5 on
// both axes.
test.each([
  [[], undefined],
  [['ACTIVE_KNIFE_CUT'], [2.5, 2.5, 297.5, 297.5]],
  [
    ['INK_PRINT', 'VECTOR_CUTTING'],
    [4, 13, 300, 297.5],
  ],
  [
    ['ACTIVE_KNIFE_CUT', 'INK_PRINT'],
    [4, 13, 297.5, 297.5],
  ],
])('tools for %j reach %j of the bed', (types, reached) => {
  const { startX, startY, endX, endY } = areaOf({ mode: 'FREE_COMBINATION', form: {}, types })
  // Without tools there are no limits, so all four fields must be undefined.
  expect([startX, startY, endX, endY]).toEqual(reached ?? Array(4).fill(undefined))
})
