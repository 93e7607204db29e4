import { expect, test } from 'vitest'
import { createMachine, MACHINE_INFO } from '../machine/machine'
import type { Model } from '../machine/model'
import { createTestApp } from '../machine/test-app'
import { measureMaterial, tellMeasured } from './measure'

test.each([
  [['a', 'b'], 9, 9, '10,10,15,20', 'device.measure_guide.auto_measurement_success'],
  [['a'], 0, 0, '10,10,5,5', 'device.measure_guide.auto_measurement_success'],
  [['a'], NaN, undefined, '10,10,5,5', 'device.measure_guide.failed'],
  [['a'], 22.01, undefined, '10,10,5,5', 'device.measure_guide.failed'],
  // What is not burnt needs no height.
  [[], 9, undefined, undefined, 'device.process.no_elements'],
])('of the elements %j that are burnt, %d mm are measured', async (burnt, measured, result, place, message) => {
  const items = ['a', 'b'].map((id, i) => ({ id, x: 10 + 10 * i, y: 10 + 15 * i, width: 5, height: 5 }))
  const displays = new Map(items.map(({ id }) => [id, { processIgnore: !(burnt as string[]).includes(id) }]))
  const { app, told } = createTestApp({ page: async () => ({ items, displays }) })
  let asked: string | undefined
  const thickness = await measureMaterial(createMachine({ info: MACHINE_INFO } as Model, app), {
    checks: [],
    range: [0, 22],
    async measure(_machine, { x, y, width, height }) {
      asked = [x, y, width, height].join()
      return measured
    },
  })
  expect(thickness).toEqual(result)
  expect(asked).toEqual(place)
  expect(told).toEqual([message])
})

test.each([
  ['page', { pageId: 'second' }],
  ['mode', { page: { mode: 'LASER_CYLINDER' } }],
  ['machine', { machine: {} }],
])('what was measured is not for another %s, and nobody is told of a success there', async (_name, later) => {
  const { app, told } = createTestApp()
  const measured = await tellMeasured(createMachine({ info: MACHINE_INFO } as Model, app), async () => {
    Object.assign(app.editor, later)
    return 3
  })
  expect(measured).toBeUndefined()
  expect(told).toEqual([])
})
