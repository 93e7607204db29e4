/*
 * Burns batches with `burnBatch` on a simulated HW3 device and checks above all what is left when
 * one ends early. The search for pieces is a mock that answers `FOUND`, and the editor only counts
 * copies, but jobs are really sent to the device. `beforeEach` sets up the machine and the abort
 * controller that the tests share, and `expectRest` looks at the device and the page together.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messageServices } from '@lathmere/framework'
import type { HwMachine } from '../../../machines/hw/hw-machine'
import { startHwDevice } from '../../../machines/hw/hw-device'
import { squareDesign } from '../test-job'
import { createTestPage, type TestPage } from '../test-page'
import { burnBatch } from './batch-process'
import type { Hw3 } from './info'
import { model } from '.'

/**
 * The mock below is moved above the imports, so the function that it uses has to be hoisted as
 * well; a plain constant would not be set yet.
 */
const find = vi.hoisted(() => vi.fn())
vi.mock('../hw2-series/batch-fill/batch-fill', () => ({
  BatchFill: class {
    find = find
    cancel = () => undefined
  },
}))

const FOUND = { motif: {}, piece: [0, 0, 50, 50], places: [{ x: 1, y: 1, angle: 0 }] }
const MODE = 'BATCH_PROCESS'

let testPage: TestPage
let device: HwMachine
let machine: Hw3
let told: unknown[]
let run: AbortController
/** Copies that lie on the page. */
let copies: number

beforeEach(async () => {
  messageServices.showAlarms = () => undefined
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => undefined })
  testPage = await createTestPage()
  ;({ machine: device } = await startHwDevice({ model: 'HW3', address: `${testPage.block}.2`, timeFactor: 4 }).then(
    (started) => {
      testPage.atEnd(() => started.close())
      return started
    },
  ))
  copies = 0
  const editor = {
    page: { mode: MODE, form: {} },
    elementIds: [],
    // Only counts. The function it answers takes away as many copies as were placed, so a rest
    // above zero means that a design was left on the page.
    placeMotif(_motif: unknown, { length }: unknown[]) {
      copies += length
      return () => {
        copies -= length
      }
    },
  }
  const kit = { ...testPage.kit, estimatedTime: async () => ({ code: 0, time: 5 }) }
  const page = async () => squareDesign(model, { mode: MODE, form: { focalLength: 22 }, x: 100, y: 50 })
  // Nobody greets it: its head would drive home meanwhile.
  const created = testPage.create({ ...model, on: {} }, { editor, kit, page, form: { materials: [] } })
  machine = created.machine as Hw3
  told = created.told
  machine.app.ask = async ({ content }) => {
    told.push(content)
    return 'yes'
  }
  await testPage.attach(created.machine, await testPage.lineTo(device.address))
  // An attached link does not mean that the info has arrived, so no test begins before the key is
  // known.
  await expect.poll(() => machine.info.hasKey).toBe(true)
  run = new AbortController()
  // The reset drops what the test before had put in, such as a search that cancels.
  find.mockReset().mockResolvedValue(FOUND)
})
afterEach(async () => {
  await testPage.close()
  vi.unstubAllGlobals()
})

/**
 * Without a pattern this is a first batch: it passes the full checks for burning and takes no new
 * photo.
 */
const burn = () => burnBatch(machine, { isInCloud: false, report: () => undefined, signal: run.signal })
/** Nothing of it is left, whatever came of it. */
function expectRest() {
  const { state, rest, isLidLocked } = device
  expect({ state, rest, isLidLocked, copies }).toEqual({ state: 'idle', rest: 'P_IDLE', isLidLocked: false, copies: 0 })
}

test('a batch is burnt behind a locked lid', async () => {
  const batch = burn()
  await expect.poll(() => device.state, { timeout: 20_000 }).toBe('working')
  expect(device.isLidLocked).toBe(true)
  // The pieces found are the answer, since the next batch is filled by them.
  expect(await batch).toBe(FOUND)
  expect(device.picture.bounds()).not.toBeNull()
  expect(device.complaints).toEqual([])
  expectRest()
})

/** Lets the user cancel while this is done. */
const cancelIn = <Name extends string>(owner: Record<Name, any>, name: Name, isAfter = false) => {
  // `apply` keeps the method on its owner. Without `isAfter` the signal ends before the call, and
  // the second abort changes nothing; with it, the call is done but its caller has not yet got the
  // answer.
  const own = owner[name]
  owner[name] = async (...about: unknown[]) => {
    if (!isAfter) run.abort()
    const answer = await own.apply(owner, about)
    run.abort()
    return answer
  }
}

// The cases follow the order of a batch, from the search to the start of the laser.
test.each<[step: string, cancel: () => void]>([
  ['the pieces are looked for', () => find.mockImplementation(async () => run.abort())],
  ['the program is made', () => cancelIn(machine.app.kit as any, 'genGCode')],
  ['the job is on its way', () => cancelIn(machine.driver!, 'send')],
  ['the machine has just got it', () => cancelIn(machine.driver!, 'send', true)],
  ['it is told to start', () => cancelIn(machine.driver!, 'start')],
])('nothing is burnt when the user cancels while %s', async (_step, cancel) => {
  // However busy the computer is, it is told to stop before its head has come to the first piece.
  device.timeFactor = 0.1
  cancel()
  // Cancelling may end in an empty answer, as after the search, or in an error, as in later steps.
  // Both count as given up.
  expect(await burn().catch(() => undefined)).toBeUndefined()
  expectRest()
  expect(device.picture.bounds()).toBeNull()
  // Giving up is no failure, so nobody is asked to restart the machine.
  expect(told).toEqual([])
})

test('a laser that burns is stopped before the lid is free', async () => {
  const batch = burn().catch(() => undefined)
  // The picture has bounds once something is marked, so the abort falls while the laser is at
  // work.
  await expect.poll(() => device.picture.bounds(), { timeout: 20_000 }).not.toBeNull()
  const wereLocked: boolean[] = []
  // The state at the end would not show a lid that was freed too early, so the lock is noted at
  // each word of the device after the abort.
  device.on('word', () => wereLocked.push(device.isLidLocked))
  run.abort()
  await batch
  expect(wereLocked).not.toContain(false)
  expectRest()
})

test('a machine that does not start gets no second try, and the user is told', async () => {
  device.startFromAfar = () => false
  await expect(burn()).rejects.toThrow()
  // Nobody cancelled and the error is not a `Refused`, so the tip to restart is shown. The stop
  // itself succeeds, which is why the lid is free again.
  expect(told).toEqual(['device.hw3.button_restart_device'])
  expectRest()
})
