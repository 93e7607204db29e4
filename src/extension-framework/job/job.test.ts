import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { tasks } from '../../../host/kit/tasks'
import { JOB_CHECKS } from '../checks/checks'
import { createMachine, MACHINE_INFO } from '../machine/machine'
import type { Model } from '../machine/model'
import { createTestApp } from '../machine/test-app'
import { probeGrid } from '../surface/probe-grid'
import type { CanvasDataItem, DisplayEntry } from './grouping'
import { makePrograms, remakeRun } from './make-programs'
import { prepareJob } from './prepare-job'
import { addSurface } from './surfaces'
import { toImageComposite, mergeIdFields, pixelCount, priorityOf, resolveDensity } from './values'

const root = mkdtempSync(join(tmpdir(), 'lathmere-job-'))
afterAll(() => rmSync(root, { recursive: true }))

const full = (path: string) => resolve(root, path)
const files = {
  async write(path: string, text: string | Uint8Array) {
    mkdirSync(dirname(full(path)), { recursive: true })
    writeFileSync(full(path), text)
  },
  copy: async (from: string, to: string) => copyFileSync(from, full(to)),
  emptyAppDirSync: async (path: string) => {
    rmSync(full(path), { recursive: true, force: true })
    mkdirSync(full(path), { recursive: true })
  },
}
const kit = {
  bitmap_dataToGray: tasks.rawToGrey,
  bitmap_resize: tasks.resizeGrey,
  bitmap_calDataWithMode: (mode: string, path: string, width: number, _height: number, threshold: number) =>
    tasks.ditherGrey(mode, path, width, threshold),
  bitmap_grayDataToImg: tasks.greyToPng,
  async svgJsonToPng({ svgJsonPath, pngDir }: any) {
    await tasks.svgListToPng(full(svgJsonPath), full(pngDir))
    return { code: 0 }
  },
  async genGCode({ inputDir, outputFile, manifestName }: any) {
    await tasks.generateGcode({ inputDir: full(inputDir), outputFile: full(outputFile), manifestName })
    return { code: 0 }
  },
}
/** It adds nothing of its own. */
const model: Partial<Model> = {
  id: 'TK2',
  info: MACHINE_INFO,
  traits: { placing: 'frame', headIsIdentity: true, silentUntil: '', signOfLife: 'ping', wifiSetup: 'text' },
  job: {
    params: () => ({ id: 'TK2', size: { w: 400, h: 400 }, offset: { x: 0, y: 0 }, start: { x: 0, y: 0, z: 0 } }),
    around: () => ({ head: '', tail: '' }),
    element: (element) => element,
  },
  area: () => ({ width: 400, height: 400 }),
}

const item = (id: string, x: number, more: Partial<CanvasDataItem>): CanvasDataItem => ({
  id,
  x,
  y: 10,
  width: 10,
  height: 10,
  type: 'PATH',
  path: `M${x}, 10L${x + 10}, 20`,
  ...more,
})
const entry = (processingType: string, params: object) => ({
  processingType,
  data: {
    [processingType]: {
      materialType: 'customize',
      parameter: { customize: { power: 30, speed: 100, repeat: 1, ...params } },
    },
  },
})

test('a job of lines, a filled shape and a photo becomes files that burn', async () => {
  const folder = join(root, 'task/originalData')
  const machine = createMachine(model as Model, createTestApp({ files, kit }).app)
  writeFileSync(
    join(root, 'raw'),
    new Uint8Array(20 * 20 * 4).fill(255).map((_, i) => (i % 4 === 3 ? 255 : 60)),
  )
  const canvas = [
    item('a', 10, {}),
    item('b', 30, { fillRule: 'evenodd' }),
    item('c', 50, { isFill: true, path: 'M50, 10L60, 10L60, 20L50, 20Z' }),
    item('d', 70, { type: 'BITMAP', extraPath: join(root, 'raw'), oWidth: 20, oHeight: 20 }),
    item('e', 90, {}),
    item('f', 100, {}),
    item('hidden', 120, { visible: false }),
  ]
  const density = { density: 100, bitmapMode: 'grayscale' }
  const displays = new Map<string, DisplayEntry>([
    ['a', entry('VECTOR_CUTTING', {})],
    ['b', entry('VECTOR_CUTTING', {})],
    ['c', entry('FILL_VECTOR_ENGRAVING', density)],
    ['d', entry('BITMAP_ENGRAVING', density)],
    ['e', { ...entry('VECTOR_CUTTING', {}), processIgnore: true }],
    ['f', entry('VECTOR_CUTTING', { speed: 5 })],
    ['hidden', entry('VECTOR_CUTTING', {})],
  ])
  const page = { mode: 'LASER_PLANE', form: { pathPlanning: 'auto' }, items: canvas, displays, layerOrder: [] }
  const { signal } = new AbortController()
  const prepared = await prepareJob(machine, page, 'burn', signal, [])
  expect(prepared.elements.map(({ items }) => items.map(({ id }) => id).join(''))).toEqual(['ab', 'c', 'd', 'f'])
  expect(prepared.box).toMatchObject({ left: 10, top: 10, width: 100, height: 10 })

  const made = await makePrograms(machine, prepared, { power: 3, speed: 20 }, signal)
  expect(readdirSync(folder).sort().join(' ')).toBe(
    'a.svg border.svg borderManifest.json c.png d.png f.svg manifest.json svg-body.json',
  )
  expect(readFileSync(join(folder, 'a.svg'), 'utf8')).toBe(
    `<svg xmlns="http://www.w3.org/2000/svg"  viewBox="10 10 30 10" width="30" height="10" id='fill-svg'>\n` +
      '<path fill="none" stroke="#000" stroke-width="1" fill-rule="nonzero" d="M10, 10L20, 20"/>\n' +
      '<path fill="none" stroke="#000" stroke-width="1" fill-rule="evenodd" d="M30, 10L40, 20"/>\n</svg>',
  )
  const { elements } = JSON.parse(readFileSync(join(folder, 'manifest.json'), 'utf8'))
  expect(elements.map(({ id, power, speed, priority_id }: any) => [id, power, speed, priority_id])).toEqual([
    ['a', 300, 6000, 22],
    ['c', 300, 6000, 21],
    ['d', 300, 6000, 21],
    ['f', 300, 300, 22],
  ])
  expect(elements[1]).toMatchObject({ width: 100, cWidth: 10, dpi: [254, 254], powerMinMaxRange: [0, 300] })

  const read = (name: string) => readFileSync(join(root, 'task', name), 'utf8').replace(/^# date=.*/m, '')
  expect(read('gcode.txt').match(/^G0 X/gm)).toHaveLength(200 + 3)
  expect(read('border.txt')).toMatch(/G1 X110( Y\S+)? S30 F1200/)

  // After a new start the drawings lie in these files only.
  const programNow = () => read('gcode.txt').replace(/^# date=.*/m, '')
  const program = programNow()
  const withoutDrawings = (key: string, value: unknown) => (['path', 'extraPath'].includes(key) ? undefined : value)
  await remakeRun(machine, JSON.parse(JSON.stringify(made, withoutDrawings)), 0, {}, signal)
  expect(programNow()).toBe(program)
})

test('small rules of a job', () => {
  expect(pixelCount(10, 50)).toBe(50)
  expect(pixelCount(10.03, 50)).toBe(51)
  expect(pixelCount(10.01, 50)).toBe(50)
  expect(pixelCount(0.1, 5)).toBe(1)
  expect(priorityOf({ processingType: 'VECTOR_CUTTING' })).toBe(22)
  expect(priorityOf({ processingType: 'BITMAP_ENGRAVING', processingLightSource: 'red' })).toBe(11)
  expect(resolveDensity({} as never)).toEqual({ density: 100, densityY: 100, dpi: 254, dpiY: 254 })
  expect(toImageComposite('noSupport', 'group')).toBe('separate')
  expect(mergeIdFields({ bitmapMode: 'grayscale', powerMinMaxRange: [0, 1] }).slice(-2)).toEqual([
    'powerMinMaxRange',
    'density',
  ])
})

test('a curved job gets the surface that was measured for its page, and none without one', async () => {
  const asked: any[] = []
  const gauged = { ...model, info: { ...MACHINE_INFO, snCode: 'A1' }, checks: { burn: JOB_CHECKS } } as unknown as Model
  const { app, told } = createTestApp({
    files,
    kit: { ...kit, qcmHandle: async (...question: any[]) => (asked.push(question), { ResultJson: '[[]]' }) },
  })
  const machine = createMachine(gauged, app)
  const points = probeGrid({ x: 0, y: 0, width: 20, height: 10 }, { columns: 3, rows: 2 }).map((point) => ({
    ...point,
    place: { ...point.head, z: 1 },
  }))
  const area = { x: 60, y: 5, width: 20, height: 10 }
  const surface = { snCode: 'A1', area, points, smoothness: 2, tension: 5 }
  const prepare = (snCode: string) => {
    const customData = { surfaces: { CURVE_PROCESS: { ...surface, snCode } } }
    const page = { mode: 'CURVE_PROCESS', form: {}, customData, items: [item('a', 62, {})], layerOrder: [] }
    const displays = new Map([['a', entry('VECTOR_ENGRAVING', {})]])
    return prepareJob(machine, { ...page, displays }, 'burn', new AbortController().signal)
  }
  await expect(prepare('B2')).rejects.toThrow('curveModel')
  expect(told).toEqual(['device.measure.curve_process_mode_data_tip'])
  // The item ends below the surface.
  await expect(prepare('A1')).rejects.toThrow('boundary')

  const job = { mode: 'CURVE_PROCESS', form: {}, customData: { surfaces: { CURVE_PROCESS: surface } } }
  await addSurface(machine, job, 'task/')
  expect(readFileSync(join(root, 'task/surface.txt'), 'utf8')).toBe('[[]]')
  expect(asked).toEqual([['GenSurfaceSync', { measureJson: expect.any(String), divX: 40, divY: 40, tension: 0.5 }]])
  // By columns, each from its first row to its last.
  expect(JSON.parse(asked[0][1].measureJson)[2]).toEqual([
    { x: 20, y: 0, z: 1 },
    { x: 20, y: 10, z: 1 },
  ])
})
