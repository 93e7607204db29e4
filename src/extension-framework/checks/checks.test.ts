import { expect, test, vi } from 'vitest'
import { createMachine, MACHINE_INFO, type Machine } from '../machine/machine'
import type { Page } from '../job/job'
import type { Model } from '../machine/model'
import { createTestApp } from '../machine/test-app'
import {
  boundary,
  elementCount,
  filledAreas,
  fileSize,
  flameCheck,
  neededField,
  partingChecks,
  passChecks,
  withinGirth,
  type About,
  type Check,
} from './checks'

const create = (more: object = {}) => {
  const { app, told } = createTestApp(more)
  return { machine: createMachine({ id: 'TK2', info: MACHINE_INFO } as Partial<Model> as Model, app), told }
}
const job = (params: object = {}) => ({ elements: [{ params, items: [] }] }) as unknown as About['job']

test('the first check that refuses ends the row, and says why', async () => {
  const { machine, told } = create()
  const asked: string[] = []
  const free: Check = { name: 'free', refuses: () => !asked.push('free') }
  await passChecks(machine, [free, elementCount], { job: job() })
  const empty = { job: { elements: [] } as unknown as About['job'] }
  await expect(passChecks(machine, [free, elementCount, free], empty)).rejects.toThrow('refused by elementCount')
  expect(asked).toEqual(['free', 'free'])
  expect(told).toEqual(['device.process.no_elements'])
})

test('a question that is still open ends with its signal', async () => {
  const { machine } = create()
  const given = new AbortController()
  const asking = passChecks(machine, [{ name: 'slow', refuses: () => new Promise(() => {}) }], { signal: given.signal })
  given.abort(new Error('a newer job'))
  await expect(asking).rejects.toThrow('a newer job')
})

test('a machine that measures is not cut off; one at rest may go to another network', async () => {
  const { machine, told } = create()
  Object.assign(machine.model, { checks: { change: [] } })
  Object.defineProperty(machine, 'driver', { value: {} })
  machine.update({ status: 'P_MEASURE' })
  await expect(passChecks(machine, partingChecks(machine))).rejects.toThrow('refused by')
  expect(told).toEqual(['device.process.device_is_working'])
  machine.update({ status: 'IDLE' })
  await passChecks(machine, partingChecks(machine))
})

test('zero is a value', async () => {
  const { machine } = create()
  const thickness = [neededField('thickness', 'missing', (_form, mode) => mode === 'LASER_PLANE')]
  const page = (form: object, mode = 'LASER_PLANE') => ({ page: { mode, form } })
  await passChecks(machine, thickness, page({ thickness: 0 }))
  await passChecks(machine, thickness, page({}, 'KNIFE_CUT'))
  await expect(passChecks(machine, thickness, page({ thickness: '' }))).rejects.toThrow('refused by thickness')
})

test.each([
  ['the edge of the bed', 'LASER_CYLINDER', 190, 'device.process.element_out_zoom'],
  ['the line of the axis', 'LASER_CYLINDER', 90, 'device.process.element_over_axis'],
  ['the shaded strip', 'CONVEYOR_EXTENSION', 90, 'device.process.element_in_shade'],
])('a design that crosses %s is refused, and the user hears of that', async (_, mode, top, text) => {
  const { machine, told } = create()
  const marks = (_info: object, page: Page) =>
    page.mode === 'LASER_CYLINDER' ? [{ kind: 'axis' }] : [{ kind: 'shape' }]
  Object.assign(machine.model, { marks })
  const area = { width: 220, height: 220, startY: 100 }
  const box = { left: 50, right: 90, top, bottom: top + 40 }
  const about = { job: { mode, area, box, form: { rotaryAttachmentType: 'roller' } } } as unknown as About
  await expect(passChecks(machine, [boundary], about)).rejects.toThrow('refused by boundary')
  expect(told).toEqual([text])
})

test('what has no area cannot be filled', async () => {
  const { machine } = create()
  const square = { id: 'a', type: 'TEXT', isFill: true, isClosePath: true, width: 5, height: 5 }
  const isRefused = (item: object, params: object = {}) => {
    const elements = [{ params, items: [{ ...square, ...item }] }]
    return filledAreas.refuses(machine, { job: { elements } } as unknown as About)
  }
  const hatched = { importVector: true }
  expect([isRefused({}), isRefused({ type: 'PATH', isClosePath: false })]).toEqual([false, false])
  expect([isRefused({ height: 0 }), isRefused({ height: 0 }, hatched)]).toEqual([true, false])
  const spokes = 'M0 0L5 5M0 5C1 4 4 1 5 0'
  expect([isRefused({ path: spokes }), isRefused({ path: `${spokes}V5` })]).toEqual([true, false])
  const letters = { isClosePath: false }
  expect([isRefused(letters), isRefused(letters, hatched), isRefused({ ...letters, isFill: false })]).toEqual([
    true,
    true,
    false,
  ])
})

test.each([
  ['FILL_VECTOR_ENGRAVING', 'Score'],
  ['BRUSH_PAINTING_BLOCK', 'Draw'],
])('who fills lines by %s is told to choose "%s"', async (processingType, text) => {
  const shown: unknown[] = []
  const { machine } = create({ show: ({ values }: { values: unknown }) => shown.push(values) })
  const type = (value: string, label: string, head: string, isFill = false) => {
    return { value, label, isFill, imageType: 'VECTOR', modes: ['FREE_COMBINATION'], processHead: [head] }
  }
  const types = [
    type('VECTOR_ENGRAVING', 'Score', 'LASER'),
    type('FILL_VECTOR_ENGRAVING', 'Engrave', 'LASER', true),
    type('BRUSH_PAINTING_LINE', 'Draw', 'BRUSH'),
    type('BRUSH_PAINTING_BLOCK', 'Fill', 'BRUSH', true),
  ]
  Object.assign(machine.model, { types })
  const items = [{ id: 'a', type: 'PATH', isFill: true, width: 5, height: 0 }]
  const about = { job: { mode: 'FREE_COMBINATION', elements: [{ params: { processingType }, items }] } }
  await expect(passChecks(machine, [filledAreas], about as unknown as About)).rejects.toThrow('filledAreas')
  expect(shown).toEqual([{ type: text }])
})

test.each([
  ['catch', 100, 'no', true],
  ['catch', 100, 'yes', false],
  ['catch', 160, 'no', false],
  // The girth is left from the chuck.
  ['roller', 100, 'no', false],
])('on a %s of %i mm a design of 150 mm goes on when the user says %s', async (kind, perimeter, answer, isRefused) => {
  const { machine } = create({ ask: async () => answer })
  const fields = { LASER_CYLINDER: ['rotaryAttachmentType', 'catchMode'] }
  Object.assign(machine.model, { pageFields: () => fields })
  const form = { rotaryAttachmentType: kind, perimeter }
  const job = { mode: 'LASER_CYLINDER', area: { endlessSides: ['bottom'] }, box: { width: 20, height: 150 }, form }
  expect(await withinGirth.refuses(machine, { job } as unknown as About)).toBe(isRefused)
})

test('a run is refused when one of its programs is too large', async () => {
  const sizes: Record<string, number> = { 'job/a': 99, 'job/b': 100 }
  const { machine } = create({ files: { getFileSize: async (path: string) => sizes[path] } })
  const isRefused = (...names: string[]) => {
    const about = { job: { folder: 'job/' }, run: { programs: names.map((name) => ({ name })) } }
    return fileSize(100).refuses(machine, about as unknown as About)
  }
  expect([await isRefused('a'), await isRefused('a', 'b')]).toEqual([false, true])
})

test.each([
  ['goes on without flame detection', 'yes', true, false],
  ['switches it on', 'no', true, false],
  ['wants it on, but the machine does not answer', 'no', false, true],
  ['closes the question', undefined, true, true],
])('a fire risk: the user %s', async (_, answer, isObeyed, isRefused) => {
  const { machine } = create({ ask: async () => answer })
  const watch = async () => {
    if (!isObeyed) {
      await Promise.reject(new Error('silent'))
    }
  }
  const check = flameCheck<Machine>(() => false, watch)
  const connected = Object.defineProperty(machine, 'driver', { value: {} })
  expect(await check.refuses(connected, { job: job({ power: 100, speed: 1 }) })).toBe(isRefused)
  expect(await check.refuses(connected, { job: job({ power: 100, speed: 20 }) })).toBe(false)
})

test('a machine that does not say whether it watches for flames gets no job that is a fire risk', async () => {
  const ask = vi.fn()
  const { machine, told } = create({ ask })
  const silent = Object.defineProperty(machine, 'driver', { value: { readFlameAlarm: () => Promise.reject('silent') } })
  const check = flameCheck<Machine>(() => true, vi.fn())
  expect(await check.refuses(silent, { job: job({ power: 100, speed: 1 }) })).toBe(true)
  expect(told).toEqual(['device.process.request_status_fail'])
  expect(ask).not.toHaveBeenCalled()
})
