import { expect, test } from 'vitest'
import { createMachine, MACHINE_INFO } from '../machine/machine'
import type { Driver, Model } from '../machine/model'
import { createTestApp } from '../machine/test-app'
import { Measurement, type PointState } from './measuring-run'
import { isShort, probeGrid, recommendedGrid, rectBetween, type SurfacePoint } from './probe-grid'
import type { SurfaceGauge } from './surface-model'

const SIZE = { columns: 3, rows: 3 }
const points = probeGrid({ x: 0, y: 0, width: 20, height: 10 }, SIZE)

/** Its gauge answers with the heights given, one after another, then with 1. */
async function startMeasurement(heights: (number | Error)[] = [], more: Partial<SurfaceGauge> = {}) {
  const calls: string[] = []
  const note = async (name: string) => void calls.push(name)
  const surface: SurfaceGauge = {
    checks: [],
    limits: () => ({ most: SIZE, heights: [-42, 25] }),
    open: () => note('open'),
    jog: async () => false,
    driveHome: () => note('home'),
    probeCorner: async () => ({ head: { x: 0, y: 0 }, place: { x: 0, y: 0, z: 0 } }),
    begin: () => note('begin'),
    async probe(_machine, head): Promise<SurfacePoint> {
      await note(`${head.x},${head.y}`)
      const z = heights.shift() ?? 1
      if (z instanceof Error) throw z
      return { ...head, z }
    },
    end: (_machine, first) => note(first ? 'end of run' : 'end'),
    ...more,
  }
  const model = { info: MACHINE_INFO, surface, connect: () => ({ read() {} }) as unknown as Driver }
  const { app } = createTestApp({ editor: { page: { mode: 'CURVE_PROCESS', form: {} } } })
  const machine = createMachine(model as unknown as Model, app)
  const connect = () => machine.connect({ closed: new AbortController().signal, onLine() {} } as never, {})
  await connect()
  const states: PointState[] = []
  const measurement = new Measurement(machine)
  const measure = (list = points) =>
    measurement.measure(list, (index, state) => {
      states[index] = state
    })
  return { calls, measurement, measure, states, connect }
}

test('a run goes there and back over the area, asks a failed point once more, and leaves the machine as it was', async () => {
  const { calls, measurement, measure } = await startMeasurement([1, NaN, 2, 26, 25])
  const found = await measure()
  expect(found.map(({ place }) => place!.z)).toEqual([1, 2, 25, 1, 1, 1, 1, 1, 1])
  await measurement.close()
  expect(calls.join(' ')).toBe('open begin 0,0 10,0 10,0 20,0 20,0 20,5 10,5 0,5 0,10 10,10 20,10 end of run')

  // Points that have their place keep it.
  calls.length = 0
  await measure(found.map((point, index) => (index === 4 ? { ...point, place: undefined } : point)))
  expect(calls).toEqual(['open', 'begin', '10,5'])
})

test('a run ends at a point that fails twice, and at once when the machine is silent', async () => {
  const broken = await startMeasurement([1, -43, new Error('no reading')])
  await expect(broken.measure()).rejects.toThrow(expect.objectContaining({ name: 'PointFailed' }))
  expect(broken.states).toEqual(['measured', 'failed'])
  const silent = await startMeasurement([new Error('timeout of 30000ms exceeded')])
  await expect(silent.measure()).rejects.toThrow(expect.objectContaining({ name: 'MachineSilent' }))
  await silent.measurement.close()
  expect(silent.calls).toEqual(['open', 'begin', '0,0', 'end of run'])
})

test('a machine that is back at once has lost its measurement, and is not touched again', async () => {
  const probe = async () => {
    await connect()
    throw new Error('lost')
  }
  const { calls, measurement, measure, connect } = await startMeasurement([], { probe })
  await expect(measure()).rejects.toThrow(expect.objectContaining({ name: 'MachineSilent' }))
  await measurement.close()
  expect(calls).toEqual(['open', 'begin'])
})

test('closing during a run sends the head home once, after the point under way', async () => {
  let arrive = () => {}
  const probe = (): Promise<SurfacePoint> =>
    new Promise((resolve) => {
      arrive = () => resolve({ x: 0, y: 0, z: 0 })
    })
  const { calls, measurement, measure } = await startMeasurement([], { probe })
  const run = measure()
  await expect.poll(() => calls).toEqual(['open', 'begin'])
  const closed = measurement.close()
  expect(calls).toEqual(['open', 'begin'])
  arrive()
  await expect(run).rejects.toThrow()
  await closed
  await measurement.close()
  expect(calls).toEqual(['open', 'begin', 'end of run'])
})

test('areas are the same in whatever order their corners were marked, and get a point every centimetre', () => {
  expect(rectBetween({ x: 30, y: 20 }, { x: 20, y: 40 })).toEqual({ x: 20, y: 20, width: 10, height: 20 })
  expect([9.8, 9.79].map(isShort)).toEqual([false, true])
  const most = { columns: 42, rows: 24 }
  expect(recommendedGrid({ width: 25, height: 15 }, most)).toEqual({ columns: 3, rows: 3 })
  expect(recommendedGrid({ width: 600, height: 300 }, most)).toEqual(most)
  expect(recommendedGrid({ width: 25, height: 10 }, most, 2)).toEqual({ columns: 5, rows: 3 })
})
