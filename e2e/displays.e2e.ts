import { afterAll, beforeAll, expect, test } from 'vitest'
import { doubleClick, openModule, type ModulePage } from './canvas-page'

let canvas: ModulePage<typeof import('./pages/displays')>

beforeAll(async () => {
  canvas = await openModule('pages/displays.ts')
})

afterAll(() => canvas?.close())

test('a display made from a record writes the same record', async () => {
  expect(await canvas.call('rewriteRecords')).toEqual([])
  expect(await canvas.call('compareRecordOutlines')).toEqual([])
})

test.each([true, false])('what is shown is what the job burns (filled: %s)', async (isFill) => {
  const shares = await canvas.call('compareWithOutline', isFill)
  expect(Object.entries(shares).filter(([, share]) => share > 0.002)).toEqual([])
})

const DONE = ['DRAW_BEGIN', 'DRAW_DONE']

test.each([
  ['RECT', { x: 10, y: 10 }, { x: 30, y: 15 }, false, [10, 10], [20, 5]],
  ['RECT', { x: 10, y: 10 }, { x: 30, y: 7 }, true, [10, -10], [20, 20]],
  ['CIRCLE', { x: 10, y: 10 }, { x: 0, y: 0 }, true, [0, 0], [10, 10]],
  ['CIRCLE', { x: 10, y: 10 }, { x: 4, y: 20 }, false, [4, 10], [6, 10]],
  ['LINE', { x: 10, y: 10 }, { x: 15, y: 15 }, true, [10, 10], [0, 5]],
] as const)('%s drawn from %o to %o (Shift: %s)', async (type, from, to, shiftKey, at, size) => {
  const drawn = await canvas.call('drawShape', type, from, to, shiftKey)
  expect(drawn).toEqual({ at, size: size.map((n) => expect.closeTo(n)), stayed: true, events: DONE })
})

test('a pen is closed by a click at its start, once it has left it', async () => {
  const corners = [0, 10].flatMap((x) => [
    { x, y: 0 },
    { x, y: 10 },
  ])
  expect(await canvas.call('drawPen', [...corners, { x: 1, y: 2 }])).toEqual({
    path: 'M0 0 L0 10 L10 0 L10 10 L0 0 ',
    events: ['DRAW_BEGIN', 'DRAW_UPDATE', 'DRAW_UPDATE', 'DRAW_UPDATE', 'DRAW_DONE'],
    isClosed: true,
  })
  const { isClosed } = await canvas.call('drawPen', [
    { x: 0, y: 0 },
    { x: 1, y: 1 },
    { x: 0, y: 0 },
  ])
  expect(isClosed).toBe(false)
})

test('corners stay round, lines thin and baked paths in place', async () => {
  expect(await canvas.call('stretchShapes')).toEqual({
    radii: [10, 10],
    clamped: 2,
    level: [3, 1],
    baked: ['M0,0L20,0L20,20', 0.5, 10, false],
  })
})

test('anchors and handles of a pen are dragged, and a double click bends a corner', async () => {
  const { mouse } = canvas.page
  // The work area is shown at twice its size, from (20, 10) on.
  const at = (x: number, y: number) => [20 + 2 * x, 10 + 2 * y] as const
  const drag = async (from: readonly [number, number], to: readonly [number, number]) => {
    await mouse.move(...from)
    await mouse.down()
    await mouse.move(...to)
    await mouse.up()
    return canvas.call('readPen')
  }
  await canvas.call('editPen', [
    { x: 20, y: 20 },
    { x: 60, y: 60 },
    { x: 100, y: 20 },
  ])
  expect(await drag(at(60, 60), at(60, 40))).toBe('M20 20 L60 40 L100 20 ')
  await doubleClick(canvas.page, ...at(60, 40))
  await expect.poll(() => canvas.call('readPen')).toBe('M20 20 Q40 40 60 40 Q80 40 100 20 ')
  expect(await drag(at(40, 40), at(50, 60))).toBe('M20 20 Q50 60 60 40 Q70 20 100 20 ')
  await doubleClick(canvas.page, ...at(60, 40))
  await expect.poll(() => canvas.call('readPen')).toBe('M20 20 L60 40 L100 20 ')
  expect(canvas.errors).toEqual([])
})

test('taps and rubber bands', async () => {
  expect(await canvas.call('pick')).toEqual({
    taps: ['ring', 'line', ''],
    all: 'ring,line',
    hole: ['', ''],
    boxCorner: ['', ''],
    side: ['ring', 'ring'],
  })
})

test.each([
  [30, 20, { scale: 2, padding: 5 }, { size: [70, 50], scale: 1, filled: 0.7 }],
  [30, 20, { maxSize: 15 }, { size: [15, 10], scale: 0.5, filled: 1 }],
  [30, 20, { region: { x: 25, y: 0, width: 10, height: 10 } }, { size: [10, 10], scale: 1, filled: 0.6 }],
  [2, 1, { region: { x: 0, y: 0, width: 0.5, height: 0.25 } }, { size: [2, 1], scale: 4, filled: 1 }],
  [200, 0.6, { maxSize: 100 }, { size: [100, 1], scale: 0.5 }],
  [0.4, 9, {}, { size: [1, 1], scale: 1, filled: 0 }],
])('a picture of %d by %d with %o', async (width, height, options, expected) => {
  expect(await canvas.call('renderSizes', width, height, options)).toMatchObject(expected)
})

test('what plugins draw by hand', async () => {
  const green = '0,255,0,255'
  expect(await canvas.call('drawByHand')).toEqual({
    colors: ['0,0,255,255', green, '0,0,0,0', '0,0,0,0', green],
    hits: [true, false],
    size: [60, 60],
    children: true,
  })
})
