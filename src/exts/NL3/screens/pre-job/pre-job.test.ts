/*
 * Tests the check before a job by running createPreJob on a machine made by hand. begin builds a
 * machine that passes, lays the given state and driver answers over it, and returns the check with
 * its spies. The tests then start the check and read its stage, its problems and marks, and what
 * reached onPassed.
 */
import { PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Job } from '@lathmere/framework'
import { expect, test, vi } from 'vitest'
import type { Nl3, Nl3Info } from '../../info'
import { createPreJob, taskOf } from './pre-job'

const READY = { hasKey: true, isCovered: true, hasBaseBoard: true, hasFan: true, flameLevelHLSelect: 3 }
/**
 * Codes of heads with which the default print passes; tests replace one or both to make the head
 * wrong.
 */
const FITTED = { active: 31, passive: 41, isLocked: true }

/**
 * Ten by ten, so the middle lies 5 beyond the corner: an item at 40, 40 has its middle at 45, 45.
 */
const item = (x: number, y: number) => ({ id: `${x}`, type: 'BITMAP', x, y, width: 10, height: 10 })

interface Work {
  readonly mode: string
  readonly params: object
  /** Of a second tool in the same run. */
  readonly others?: object
}
const PRINT: Work = { mode: MODE.INK_PRINT, params: { processHead: 'PRINTER' } }

const text = (key: string, values: object = {}) => [key, ...Object.values(values)].join(': ')

/** A page, and a machine that is ready to print it but for what is given. */
function begin(info: Partial<Nl3Info> = {}, driver: object = {}, { mode, params, others } = PRINT) {
  // The middles are 5, 45 and 295 on both axes, with a mean of 115. The one at 45 is nearest to
  // that, so it is the place to be measured.
  const elements = [{ params, items: [item(0, 0), item(40, 40), item(290, 290)] }]
  const beside = others ? [{ name: 'b', elements: [{ params: others, items: [] }] }] : []
  const job = { mode, form: {}, elements, runs: [{ programs: [{ name: 'a', elements }, ...beside] }] }
  // The same heads go into the known state and into the driver's answer, so that a fresh reading
  // cannot contradict what a test has set.
  const heads = { ...FITTED, ...info }
  const measureAt = vi.fn(async () => 12.3)
  const machine = {
    info: { ...READY, ...heads },
    app: { log: { info: vi.fn(), warn: vi.fn(), error: vi.fn() }, text, show: vi.fn() },
    driver: {
      isFree: async () => true,
      hasLostHome: async () => false,
      isHoming: async () => false,
      headRecords: { identify: async () => 'known', readOffsets: async () => undefined },
      readHeads: async () => heads,
      hasInkHead: async () => true,
      awaitHead: async () => true,
      measureAt,
      ...driver,
    },
  }
  const onPassed = vi.fn()
  const preJob = createPreJob(machine as unknown as Nl3, () => taskOf(job as unknown as Job, 0), onPassed)
  return { preJob, onPassed, measureAt, machine }
}

test.each<[string, Partial<Nl3Info>, object, string[]]>([
  [
    'an open lid and no key',
    { isCovered: false, hasKey: false },
    {},
    ['device.nl2.use_usb_key', 'device.nl2.first_close_gap'],
  ],
  ['an open riser', { hasBaseBoard: false, hasRiser: true }, {}, ['device.nl2.no_heighten_door']],
  ['another head', { active: 3 }, {}, ['device.nl2.not_valid_head: device.nl2.ink_head']],
  ['an unplugged head', {}, { hasInkHead: async () => false }, ['device.nl2.ensure_type_c']],
  ['a machine at work', { isCovered: false }, { isFree: async () => false }, ['device.nl2.device_busy']],
])('%s is named, and nothing moves', async (_name, info, driver, reasons) => {
  const { preJob, onPassed, measureAt, machine } = begin(info, driver)
  await preJob.start()
  // Problems are gathered part by part, so the expected texts follow the order machine, floor,
  // head and not that of the checks. In the last row the lid is open too, yet goes unnamed: a busy
  // machine ends the search.
  const told = (['machine', 'floor', 'head'] as const).flatMap(preJob.problemsOf).map(({ text }) => text)
  expect(told).toEqual(reasons)
  expect(preJob.stage).toBe('failed')
  expect([measureAt, onPassed, machine.app.show].map((call) => call.mock.calls.length)).toEqual([0, 0, 0])
})

test('the height is that of the element in the middle, or what the user has typed', async () => {
  const { preJob, onPassed, measureAt } = begin()
  await preJob.start()
  expect(measureAt).toHaveBeenCalledWith({ x: 45, y: 45 })
  // The reach is 27, so 27 - 12.3 gives 14.7; the comparison is loose because of floating point.
  expect(onPassed).toHaveBeenLastCalledWith({ focalLen: 12.3, measuredHeight: expect.closeTo(14.7) })
  // Fails a single measurement. The count of onPassed below stays at 1, from the first start.
  measureAt.mockRejectedValueOnce(new Error('timeout'))
  await preJob.start()
  expect(preJob.stage).toBe('failed')
  expect(preJob.markOf('height')).toBe('failed')
  expect(onPassed.mock.calls.length).toBe(1)
  // A typed height skips the measurement but not the checks: 27 - 20 gives 7.
  await preJob.start(20)
  expect(onPassed).toHaveBeenLastCalledWith({ focalLen: 20, measuredHeight: 7 })
})

test('two wrong heads are named at once', async () => {
  // Neither code suits its tool. Both heads have to appear in one message, joined by a plus,
  // rather than in two problems.
  const work = { mode: MODE.BRUSH_PAINTING, params: { processHead: 'BRUSH' }, others: { processHead: 'PRINTER' } }
  const { preJob } = begin({ active: 3, passive: 99 }, {}, work)
  await preJob.start()
  expect(preJob.problemsOf('head').map(({ text }) => text)).toEqual([
    'device.nl2.not_valid_head: device.nl2.passive_brush_head + device.nl2.ink_head',
  ])
})

test('where tools are combined, the laser has to be the one that the design wants', async () => {
  // The design asks for the 10 W laser: code 3 is refused and code 12 passes.
  const page = { mode: MODE.FREE_COMBINATION, params: { processHead: 'LASER', laser: 'laser_10W' } }
  const strong = begin({ active: 3 }, {}, page)
  const right = begin({ active: 12 }, {}, page)
  await strong.preJob.start()
  expect(strong.preJob.problemsOf('head')).toHaveLength(1)
  await right.preJob.start()
  expect(right.onPassed).toHaveBeenCalled()
})

test('who has closed the check sends nothing, and a question without an answer is a failed check', async () => {
  const closed = begin()
  // Closes the check while the measurement is still under way. The height arrives all the same,
  // but start sees the aborted signal and returns before onPassed.
  closed.measureAt.mockImplementation(async () => {
    closed.preJob.end()
    return 12
  })
  await closed.preJob.start()
  expect(closed.onPassed).not.toHaveBeenCalled()
  // A rejected question is no refusal, so the general text for network errors is shown. It also
  // cuts the search short, which is why the floor is still waiting and not passed.
  const mute = begin({}, { isFree: () => Promise.reject(new Error('timeout')) })
  await mute.preJob.start()
  expect(mute.preJob.problemsOf('machine')).toMatchObject([{ text: 'common.network_error_retry' }])
  expect(mute.preJob.markOf('floor')).toBe('waiting')
})
