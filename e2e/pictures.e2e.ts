import { afterAll, beforeAll, expect, test } from 'vitest'
import { openModule, type ModulePage } from './canvas-page'

let canvas: ModulePage<typeof import('./pages/pictures')>

beforeAll(async () => {
  canvas = await openModule('pages/pictures.ts')
})

afterAll(() => canvas?.close())

const RED = '255,0,0,255'
const BLUE = '0,0,255,255'
const NOTHING = '0,0,0,0'
const REVIVED = ['removed: none', 'undone: same', 'redone: none', 'imported: same']

test('a picture goes to the machine pixel by pixel, and survives its record', async () => {
  await canvas.call('start', 100, 80)
  expect(await canvas.call('job', [0.49, 0.99], [0.51, 0.49], [0.51, 0.51])).toEqual({
    place: [100, 70, 200, expect.closeTo(160)],
    size: [100, 80],
    colors: [RED, BLUE, NOTHING],
  })
  expect(await canvas.call('hits', [10, 79], [90, 10], [90, 70], [99.9, 10], [101, 10])).toEqual([
    true,
    true,
    false,
    true,
    false,
  ])
  await canvas.call('change', { brightness: 20, filterList: ['emboss'], angle: 30 })
  expect(await canvas.call('reviveBitmap')).toEqual(REVIVED)
})

test('of a masked picture only what the mask leaves is burnt, hit and framed', async () => {
  const at = { x: 20, y: 5, offsetX: 20, offsetY: 5 }
  const mask = { type: 'PATH', dPath: 'M0 0H60V40H0Z M10 10H25V30H10Z', fillRule: 'evenodd', ...at } as const
  await canvas.call('start', 100, 80, { brightness: 20, mask: mask as never })
  const { size, colors, place } = await canvas.call('job', [0.1, 0.5], [0.3, 0.5], [0.9, 0.2], [0.9, 0.95])
  expect(colors).toEqual(['255,80,80,255', NOTHING, '80,80,255,255', NOTHING])
  // The mask's own line counts as inside.
  const near = (value: number) => expect.closeTo(value, -1)
  expect([size, place]).toEqual([
    [near(61), near(41)],
    [near(140), near(80), near(122), near(82)],
  ])
  expect(await canvas.call('hits', [25, 20], [40, 20], [70, 20], [10, 20])).toEqual([true, false, true, false])
  expect(await canvas.call('reviveBitmap')).toEqual(REVIVED)
  expect(canvas.errors).toEqual([])
})
