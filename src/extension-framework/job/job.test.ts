import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { tasks } from '../../../host/kit/tasks'
import { DataParser } from './data-parser'
import type { CanvasDataItem } from './grouping'
import { Surfaces } from './surfaces'
import { toImageComposite, mergeIdFields, pixelCount, priorityOf } from './values'

const root = mkdtempSync(join(tmpdir(), 'lathmere-job-'))
afterAll(() => rmSync(root, { recursive: true }))

const fileHelper = {
  writeData: async (path: string, text: string | Uint8Array) => writeFileSync(path, text),
  copy: async (from: string, to: string) => writeFileSync(to, readFileSync(from)),
}
const kit = {
  bitmap_dataToGray: tasks.rawToGrey,
  bitmap_resize: tasks.resizeGrey,
  bitmap_calDataWithMode: (mode: string, path: string, width: number, _height: number, threshold: number) =>
    tasks.ditherGrey(mode, path, width, threshold),
  bitmap_grayDataToImg: tasks.greyToPng,
  async qcmHandle(_command: string, { paths }: any) {
    const value = (name: string) => paths.find((path: any) => path.attributeName === name).value
    await tasks.svgListToPng(value('jsonPath'), value('pngDir'))
    return { code: 0 }
  },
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
  const folder = join(root, 'originalData')
  mkdirSync(folder)
  const parser = new DataParser({
    fileHelper,
    qcm: kit as never,
    taskManager: { tempTask: { originalDataPath: folder } },
  })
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
  const displays = new Map<string, object>([
    ['a', entry('VECTOR_CUTTING', {})],
    ['b', entry('VECTOR_CUTTING', {})],
    ['c', entry('FILL_VECTOR_ENGRAVING', density)],
    ['d', entry('BITMAP_ENGRAVING', density)],
    ['e', { ...entry('VECTOR_CUTTING', {}), processIgnore: true }],
    ['f', entry('VECTOR_CUTTING', { speed: 5 })],
    ['hidden', entry('VECTOR_CUTTING', {})],
  ])
  parser.parse(canvas, { mode: 'LASER_PLANE', data: { LASER_PLANE: { pathPlanning: 'auto' } }, displays }, [], false)
  expect([parser.vectorCount, parser.bitmapCount, parser.activeElementIds.join('')]).toEqual([3, 2, 'abcdf'])
  expect(parser.boundingRect).toMatchObject({ left: 10, top: 10, width: 100, height: 10 })

  await parser.saveImg()
  await parser.setup()
  expect(readdirSync(folder).sort()).toEqual(['a.svg', 'c.png', 'd.png', 'f.svg', 'manifest.json', 'svg-body.json'])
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

  const outputFile = join(root, 'gcode.txt')
  await tasks.generateGcode({ inputDir: folder, outputFile, manifestName: 'manifest.json' })
  expect(readFileSync(outputFile, 'utf8').match(/^G0/gm)).toHaveLength(200 + 3)

  await parser.createBorderElements('M0 0L1 1', { power: 3, speed: 20, mode: 'rect' })
  await parser.setup(undefined, 'borderManifest.json')
  await tasks.generateGcode({ inputDir: folder, outputFile, manifestName: 'borderManifest.json' })
  expect(readFileSync(outputFile, 'utf8')).toContain('G1 X1 Y1 S30 F1200')
})

test('small rules of a job', () => {
  expect([pixelCount(10, 50), pixelCount(10.03, 50), pixelCount(10.01, 50), pixelCount(0.1, 5)]).toEqual([
    50, 51, 50, 1,
  ])
  expect([
    priorityOf({ processingType: 'VECTOR_CUTTING' }),
    priorityOf({ processingType: 'BITMAP_ENGRAVING', processingLightSource: 'red' }),
  ]).toEqual([22, 11])
  expect(toImageComposite('noSupport', 'group')).toBe('separate')
  expect(mergeIdFields({ bitmapMode: 'grayscale', powerMinMaxRange: [0, 1] }).slice(-2)).toEqual([
    'powerMinMaxRange',
    'density',
  ])
})

test('measured points become the surface of a curved job', async () => {
  const grid = [0, 1].map((row) => [0, 1].map((column) => ({ x: column, y: row, z: 0 })))
  const asked: any[] = []
  const written = new Map<string, string>()
  const surfaces = new Surfaces({
    util: { clearDirectory: async () => undefined },
    fileHelper: { writeData: async (path: string, text: string) => written.set(path, text) },
    deviceContext: {
      appDataPath: '/data',
      qcm: { qcmHandle: async (...question: any[]) => (asked.push(question), { ResultJson: JSON.stringify(grid) }) },
    },
  } as never)
  const densityPoints = [1, 0, 1].map((colIndex, i) => ({ x: i, y: 0, z: i, colIndex }))
  const { points, range } = await surfaces.genSurface({ densityPoints, tension: 5, smoothness: 2 })
  expect([points[0], points[3], range]).toEqual([grid[1][1], grid[0][0], { col: 40, row: 40 }])
  expect(asked).toEqual([['GenSurfaceSync', { measureJson: expect.any(String), divX: 40, divY: 40, tension: 0.5 }]])
  expect(JSON.parse(asked[0][1].measureJson).map((column: any[]) => column.map(({ x }) => x))).toEqual([[1], [0, 2]])
  expect(written.get('/data/curve/surface.txt')).toBe(JSON.stringify(grid))
})
