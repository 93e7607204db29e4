/*
 * Runs the store of processing values through what the panel, the canvas, another machine and a
 * reopened project do to it. Each test starts from a source on a fake machine with two modes, with
 * elements a and b on one page. Assigning elements selects them and gives new ones a record, so
 * later steps act on the latest selection. The path planning table and the parameter test grid
 * call their functions directly, without that source.
 */
import { beforeEach, expect, test } from 'vitest'
import { applyPathPlanningDefaults, DataSource } from './data-source'
import { paramTestRecord } from './param-test-values'
import type { PageForm } from '@/extension-framework/job/values'
import { DATA_SOURCE_EVENTS, type DataSourceProviders, type WrappedPage } from './types'

const VECTOR = 'VECTOR_ENGRAVING'
const CUT = 'VECTOR_CUTTING'
const FILL = 'FILL_VECTOR_ENGRAVING'
const BITMAP = 'BITMAP_ENGRAVING'
/**
 * All four types have default values of power 10 and speed 80, whatever the modes offer; the modes
 * limit only what getProcessingTypes returns.
 */
const machine = (modes: Record<string, string[]>): DataSourceProviders => ({
  deviceDataValues: Object.fromEntries(Object.keys(modes).map((mode) => [mode, { material: 0, pathPlanning: 'auto' }])),
  elementDataValues: Object.fromEntries([VECTOR, CUT, FILL, BITMAP].map((type) => [type, { power: 10, speed: 80 }])),
  getSpeedScope: () => ({ min: 1, max: 300 }),
  getProcessingTypes: ({ mode, imageType } = {}) =>
    [VECTOR, CUT, FILL, BITMAP]
      .map((value) => ({
        value,
        isFill: value === FILL || value === BITMAP,
        imageType: value === BITMAP ? 'BITMAP' : 'VECTOR',
      }))
      .filter((type) => (!mode || modes[mode]?.includes(type.value)) && (!imageType || type.imageType === imageType)),
})
/**
 * Recommends for CUT alone. The key other is missing from the element defaults, which lets a test
 * see that such keys are left out.
 */
const wood = { id: 5, thickness: 3, processingData: { [CUT]: [{ planType: 'blue', power: 90, speed: 12, other: 1 }] } }
const element = (id: string, type = 'PATH', isFill = false) => ({ id, type, isFill })

let source: DataSource
beforeEach(() => {
  // LASER_CYLINDER lacks CUT and FILL, so switching to it forces a replacement.
  source = new DataSource(machine({ LASER_PLANE: [VECTOR, CUT, FILL, BITMAP], LASER_CYLINDER: [VECTOR, BITMAP] }))
  source.pageId = 'page'
  source.elements = [element('a'), element('b')]
})

test('an element gets what the machine offers, and the material recommends', () => {
  source.elements = [element('c', 'TEXT', true), element('d', 'BITMAP')]
  expect(source.getCurrentElementsProcessing()).toEqual([FILL, BITMAP])
  source.setDeviceFormValues('material', wood)
  source.elements = [element('e')]
  const { data } = source.data.page.displays.e
  // An extra key would fail here: other must not reach the official values, and the machine's own
  // values stay beside them.
  expect(data[CUT]).toEqual({
    materialType: 'official',
    planType: 'blue',
    parameter: { customize: { power: 10, speed: 80 }, official: { power: 90, speed: 12 } },
  })
  expect(data[VECTOR].materialType).toBe('customize')
})

test('the panel edits the selection and shows where elements differ', () => {
  source.setDeviceFormValues('material', wood)
  source.setProcessDataValues('processingType', CUT)
  expect(source.getProcessDataValues()).toMatchObject({ materialType: 'official', power: 90 })
  // Editing a recommended value turns the type to customize and takes the recommended speed 12
  // along. The next step changes b alone, so the panel has 50 against 40 and shows null for the
  // power.
  source.setProcessDataValues('power', 50)
  source.setProcessParamValues('b', 'power', 40)
  expect(source.getProcessDataValues()).toMatchObject({ materialType: 'customize', power: null, speed: 12 })
  source.setDeviceFormValues('material', { id: 0 })
  expect(source.data.page.displays.a.data[CUT]).toEqual({
    materialType: 'customize',
    planType: 'blue',
    parameter: { customize: { power: 50, speed: 12 } },
  })
})

// Each row starts from [10, 80], and null marks the end that is not being changed. An upper end of
// 90 gives [10, 90]; 5 would fall below the lower end, so [10, 80] stays. The power follows the
// upper end.
test.each([
  [[null, 90], [10, 90], 90],
  [[null, 5], [10, 80], 80],
  [[20, 30], [20, 30], 30],
])('a range of powers changed by %o becomes %o', (value, range, power) => {
  source.setProcessParamValues('a', 'powerMinMaxRange', [10, 80])
  source.setProcessParamValues('a', 'powerMinMaxRange', value)
  expect(source.data.page.displays.a.data[VECTOR].parameter.customize).toMatchObject({ powerMinMaxRange: range, power })
  // The link also works the other way: power 95 moves the upper end and leaves the lower one.
  source.setProcessParamValues('a', 'power', 95)
  expect(source.data.page.displays.a.data[VECTOR].parameter.customize?.powerMinMaxRange).toEqual([range[0], 95])
})

test('a mode takes away what it does not offer until another one does, and keeps the measures', () => {
  source.setProcessDataValues('processingType', CUT)
  // The diameter survives the change of mode together with its perimeter, 10 times 3.14, while
  // other does not.
  source.setDeviceFormValues('diameter', 10)
  source.setDeviceFormValues('other', 1)
  source.setDeviceFormValues('mode', 'LASER_CYLINDER')
  expect(source.getDeviceFormValues()).toMatchObject({ mode: 'LASER_CYLINDER', diameter: 10, perimeter: 31.4 })
  expect(source.getDeviceFormValues()).not.toHaveProperty('other')
  expect(source.data.page.displays.a.processingType).toBe(VECTOR)
  // The copy is made while a runs as VECTOR in place of CUT. It has to inherit the way back, or it
  // would stay VECTOR once CUT is offered again.
  source.setDisplays({
    sourceCanvasId: 'page',
    targetCanvasId: 'page',
    displayJSONs: [{ ...element('copy'), sourceId: 'a' }],
  })
  // Narrows the selection to b, so that choosing VECTOR ends the way back to CUT for b and not for
  // a.
  source.elements = [element('b')]
  source.setProcessDataValues('processingType', VECTOR)
  source.setDeviceFormValues('mode', 'LASER_PLANE')
  const { a, b, copy } = source.data.page.displays
  expect([a, b, copy].map(({ processingType }) => processingType)).toEqual([CUT, VECTOR, CUT])
})

test('what can no longer be filled is scored, in other modes too; what was cut still is', () => {
  source.setProcessDataValues('processingType', FILL)
  source.setProcessingType('b', CUT)
  source.stopFilling()
  const types = () => Object.values(source.data.page.displays).map(({ processingType }) => processingType)
  expect(types()).toEqual([VECTOR, CUT])
  // The cylinder offers neither FILL nor CUT. Back on the plane b returns to CUT, but a must not
  // return to FILL.
  for (const mode of ['LASER_CYLINDER', 'LASER_PLANE']) source.setDeviceFormValues('mode', mode)
  expect(types()).toEqual([VECTOR, CUT])
})

test('what the user has measured stays when he says of what it is made', () => {
  const measures = { diameter: 20, perimeter: 62.8 }
  const cup = { id: 6, diameter: 80 }
  const choose = (entry: object) => source.setDeviceFormValues('material', entry)
  source.setDeviceFormValues('diameter', 20)
  choose(wood)
  expect(source.getDeviceFormValues()).toMatchObject({ ...measures, thickness: 3 })
  source.setDeviceFormValues('thickness', 5)
  // The same object again must not reset the typed thickness 5 to the 3 of wood.
  choose({ ...wood, isSameObject: true })
  expect(source.getDeviceFormValues()).toMatchObject({ ...measures, thickness: 5 })
  // Another material replaces the measures: the diameter becomes 80, and the thickness, which cup
  // lacks, becomes null. Going back to wood then clears the 80.
  choose(cup)
  expect(source.getDeviceFormValues()).toMatchObject({ diameter: 80, thickness: null })
  choose(wood)
  expect(source.getDeviceFormValues()).toMatchObject({ diameter: null, perimeter: null })
})

test('on another machine an element takes what the material recommends there, as fast as it can', () => {
  source.setDeviceFormValues('material', wood)
  source.setProcessDataValues('processingType', CUT)
  const { mode, data, displays } = source.data.page
  const elements = Object.entries(displays).map(([id, { type, processingType }]) => ({ id, type, processingType }))
  // Must come before resetData, which reads the new machine's modes and limits. The recommended
  // speed 30 is above the limit and ends as 15.
  source.bind({ ...machine({ LASER_PLANE: [VECTOR, CUT] }), getSpeedScope: () => ({ min: 1, max: 15 }) })
  const stronger = { ...wood, processingData: { [CUT]: [{ planType: 'official', power: 20, speed: 30 }] } }
  source.resetData([{ id: 'page', mode, data, displays: elements }], () => [stronger])
  expect(source.getProcessDataValues()).toMatchObject({ materialType: 'official', power: 20, speed: 15 })
})

test('a project comes back as it was saved, mended where it does not fit', () => {
  source.setProcessDataValues('power', 33)
  source.keepWithPage({ axis: 150 })
  const saved = new Map<string, WrappedPage>(source.projectData)
  const records = saved.get('page')!.displays
  // The next lines spoil the saved records in different ways: one without an element, one without
  // values, an unknown preset, a missing type and a speed of 0. Element a is left alone and has to
  // come back equal.
  records.set('gone', structuredClone(records.get('a')!))
  records.set('old', { isFill: false, type: 'PATH' } as never)
  records.get('b')!.data[VECTOR].materialType = 'lost preset'
  delete (records.get('b')!.data as Record<string, unknown>)[CUT]
  records.get('b')!.data[FILL].parameter.customize!.speed = 0
  const opened = new DataSource(machine({ LASER_PLANE: [VECTOR, CUT, FILL, BITMAP] }))
  opened.setProjectData(
    saved,
    [{ id: 'page', displays: [element('a'), element('b', 'PATH', true), element('old')] }],
    [],
    'TK2',
  )
  const { displays, customData } = opened.data.page
  expect(customData).toEqual({ axis: 150 })
  expect(Object.keys(displays)).toEqual(['a', 'b', 'old'])
  expect(displays.a).toEqual(source.data.page.displays.a)
  // The canvas says that b is filled though it was saved as VECTOR, so it moves to the one filled
  // type for vectors.
  expect(displays.b).toMatchObject({ processingType: FILL, isFill: true })
  expect(displays.b.data[VECTOR].materialType).toBe('customize')
  expect(displays.b.data[CUT].parameter.customize).toEqual({ power: 10, speed: 80 })
  expect(displays.b.data[FILL].parameter.customize).toEqual({ power: 10, speed: 80 })
  expect(displays.old).toMatchObject({ processingType: VECTOR, processIgnore: false })
})

const ALL_AT_ONCE = { pathPlanning: 'custom', fillPlanning: 'group' }
const UNPLANNED = { pathPlanning: 'noSupport', fillPlanning: 'separate' }
test.each<[mode: string, usual: PageForm, saved: PageForm, opened: PageForm]>([
  ['HONEYCOMB_PANEL', { pathPlanning: 'auto' }, ALL_AT_ONCE, ALL_AT_ONCE],
  ['CONVEYOR_EXTENSION', ALL_AT_ONCE, UNPLANNED, ALL_AT_ONCE],
  ['RELIEF_PROCESS', UNPLANNED, { ...ALL_AT_ONCE, processPath: 'layer' }, { ...UNPLANNED, processPath: 'layer' }],
  [
    'LASER_PLANE',
    { pathPlanning: 'auto' },
    { processPath: 'layer' },
    { pathPlanning: 'custom', isProcessByLayer: true },
  ],
])('paths in %s are planned as they were saved, as far as the mode plans them', (mode, usual, saved, opened) => {
  // The function changes its argument. Without the copy the conveyor row would empty UNPLANNED,
  // which the relief row uses next.
  const form = { ...saved }
  applyPathPlanningDefaults(form, 'VR3', mode, usual)
  expect({ ...usual, ...form }).toMatchObject(opened)
})

test('a copy keeps its values, also on a page without the material', () => {
  source.setDeviceFormValues('material', wood)
  source.setProcessDataValues('processingType', CUT)
  // Making the page current creates it; setDisplays ignores a target that does not exist.
  source.pageId = 'second'
  const copy = { ...element('copy'), sourceId: 'a' }
  source.setDisplays({ sourceCanvasId: 'page', targetCanvasId: 'second', displayJSONs: [copy] })
  expect(source.data.second.displays.copy.data[CUT]).toMatchObject({
    materialType: 'customize',
    parameter: { customize: { power: 90, speed: 12 } },
  })
})

test('parameters from a matrix of samples', () => {
  source.setDeviceFormValues('material', wood)
  source.setProcessDataValues('processingType', CUT)
  let told = 0
  // Counting starts after the setup edits, so the single event belongs to the matrix, although it
  // sets two values.
  source.on(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA, () => told++)
  source.setMatrixParamFromOutside({ processingType: CUT, planType: 'red', matrix: { power: 70, speed: 400 } })
  expect(source.getProcessDataValues()).toMatchObject({ materialType: 'customize', power: 70, speed: 400 })
  expect(told).toBe(1)
})

test.each([
  ['LASER_PLANE', 0, VECTOR, { power: 20, speed: 5 }, { speed: 51, power: 50 }, ['title']],
  ['PRINTER_KNIFE_CUT', 7, CUT, { power: 20, speed: 5 }, { speed: 51, cutPressure: 150 }, []],
  ['LASER_PLANE', 0, BITMAP, { power: 20, speed: 5, powerMinMaxRange: [1, 20] }, { speed: 51 }, ['title']],
])('a parameter test in %s with material %s', (mode, material, processingType, last, text, ids) => {
  const grid = {
    matrixResult: [['a', 'b']],
    descriptionResult: ['title'],
    xCoordinate: { key: 'power', value: [10, 20] },
    yCoordinate: { key: 'speed', value: [5] },
  }
  const elementValues = { processingType, ...(processingType === BITMAP && { powerMinMaxRange: [1, 5] }) }
  const about = { mode, maxSpeed: 101, pageValues: { material }, elementValues }
  const { testDisplays, textDisplays } = paramTestRecord(grid, about)
  // The second column of the only row has power 20 and speed 5. For bitmaps the upper end of the
  // range follows the power, from [1, 5] to [1, 20].
  expect(testDisplays[1]).toEqual({ id: 'b', value: last })
  expect(textDisplays).toMatchObject({ ids, value: text })
})
