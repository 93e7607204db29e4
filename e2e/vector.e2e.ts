import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { doubleClick, openModule, type ModulePage } from './canvas-page'
import { openTouch } from './hand'

let canvas: ModulePage<typeof import('./pages/vector')>

beforeAll(async () => {
  canvas = await openModule('pages/vector.ts')
})

beforeEach(() => canvas.call('reset'))

afterEach(async () => {
  await canvas.call('finish')
  expect(canvas.errors).toEqual([])
})

afterAll(() => canvas?.close())

type Place = [x: number, y: number]

async function drag(...places: Place[]): Promise<void> {
  const { mouse } = canvas.page
  const [from, ...others] = await Promise.all(places.map(([x, y]) => canvas.call('onScreen', x, y)))
  await mouse.move(from.x, from.y)
  await mouse.down()
  for (const { x, y } of others) await mouse.move(x, y, { steps: 5 })
  await mouse.up()
}

const click = (x: number, y: number) => drag([x, y])

async function doubleClickAt(x: number, y: number): Promise<void> {
  const at = await canvas.call('onScreen', x, y)
  // Apart from what was clicked before.
  await canvas.page.waitForTimeout(320)
  await doubleClick(canvas.page, at.x, at.y)
}

const outlines = () => canvas.call('outlines')

/** Selects a shape by its border and opens it by a double click. */
async function open(border: Place, within: Place): Promise<void> {
  await click(...border)
  await doubleClickAt(...within)
}

test('a double click opens a path, the mouse drags its nodes, and a double click beside it ends that', async () => {
  await canvas.call('add', { type: 'RECT', x: 100, y: 100, width: 60, height: 40 })
  await open([115, 100], [118, 113])
  await expect.poll(() => canvas.call('task')).toBe('SELECT VECTOR_EDITOR 0')
  // A click that trembles moves nothing.
  await drag([100, 140], [101, 141])
  await drag([160, 100], [180, 80])
  await canvas.page.waitForTimeout(100)
  // A press on a side puts a node there and takes it along.
  await drag([130, 140], [130, 160])
  await doubleClickAt(20, 250)
  await expect.poll(() => canvas.call('task')).toBe('SELECT')
  await expect.poll(outlines).toEqual(['M100 100L180 80L160 140L130 160L100 140L100 100Z'])
  await expect.poll(() => canvas.call('selectedIds')).toHaveLength(1)

  // One history: back into the editor, through its steps, and to the rectangle.
  const walk = async (step: 'undo' | 'redo') => {
    await canvas.call(step)
    const [mode, tool] = (await canvas.call('task')).split(' ')
    return `${tool ?? mode}: ${await canvas.call('edited')}`
  }
  const rectangle = 'M100 100L160 100L160 140L100 140L100 100Z'
  const pulled = 'M100 100L180 80L160 140L100 140L100 100Z'
  const split = 'M100 100L180 80L160 140L130 160L100 140L100 100Z'
  const states = [
    `VECTOR_EDITOR: ${split}`,
    `VECTOR_EDITOR: ${pulled}`,
    `VECTOR_EDITOR: ${rectangle}`,
    'SELECT: M100 100L160 100L160 140L100 140Z',
  ]
  for (const state of states) expect(await walk('undo')).toBe(state)
  expect((await canvas.call('records')).map(({ type }) => type)).toEqual(['RECT'])
  for (const state of states.reverse().slice(1)) expect(await walk('redo')).toBe(state)
  expect(await walk('redo')).toBe(`SELECT: ${split}`)
  await expect.poll(() => canvas.call('records')).toMatchObject([{ type: 'PATH', layerTag: '#000000' }])
  while (await canvas.call('undo')) continue
  await expect.poll(outlines).toEqual([])
})

test('the pen draws corners and curves, goes back a step, and closes the line where it began', async () => {
  await canvas.call('pickPen')
  await click(100, 100)
  await click(200, 100)
  await click(240, 220)
  await canvas.call('undo')
  await drag([200, 200], [180, 220])
  await expect.poll(() => canvas.call('task')).toBe('PEN VECTOR_EDITOR 1')
  await click(101, 100)
  await expect.poll(() => canvas.call('task')).toBe('SELECT VECTOR_EDITOR 0')
  await canvas.call('escape')
  const shape = 'M100 100L200 100Q220 180 200 200Q180 220 100 100Z'
  await expect.poll(outlines).toEqual([shape])
  while (await canvas.call('undo')) continue
  await expect.poll(() => canvas.call('task')).toBe('SELECT')
  await expect.poll(outlines).toEqual([])
  for (let i = 0; i < 7; i++) await canvas.call('redo')
  await expect.poll(() => canvas.call('task')).toBe('SELECT')
  await expect.poll(outlines).toEqual([shape])
})

test('nodes are picked with a band, deleted, lined up and bent; the scissors open the line; a tap goes on at its end', async () => {
  await canvas.call('add', { type: 'PATH', x: 100, y: 100, dPath: 'M0 0H60V60H0Z' })
  await open([115, 100], [118, 113])
  await drag([90, 90], [170, 110])
  await expect.poll(() => canvas.call('task')).toBe('SELECT VECTOR_EDITOR 2')
  await canvas.call('align', 'alignToRight')
  await expect.poll(() => canvas.call('edited')).toBe('M160 100L160 160L100 160L160 100Z')
  await canvas.call('undo')
  await doubleClickAt(160, 160)
  await expect.poll(() => canvas.call('edited')).toBe('M100 100L160 100Q175 145 160 160Q145 175 100 160L100 100Z')
  await doubleClickAt(160, 160)
  await canvas.call('removeSelected')
  await expect.poll(() => canvas.call('edited')).toBe('M100 100L160 100L100 160L100 100Z')
  await canvas.call('useScissors', true)
  await click(100, 130)
  await canvas.call('useScissors', false)
  await expect.poll(() => canvas.call('edited')).toBe('M100 100L160 100L100 160')
  await click(100, 160)
  await expect.poll(() => canvas.call('task')).toBe('PEN VECTOR_EDITOR 1')
  await click(200, 200)
  await canvas.call('finish')
  await expect.poll(outlines).toEqual(['M100 100L160 100L100 160L200 200'])
})

test('a dragged node snaps to the other nodes and to other elements', async () => {
  await canvas.call(
    'add',
    { type: 'PATH', x: 100, y: 100, dPath: 'M0 0H60V60H0Z' },
    { type: 'RECT', x: 200, y: 200, width: 50, height: 50 },
  )
  await open([115, 100], [118, 113])
  await drag([160, 160], [101, 199])
  await expect.poll(() => canvas.call('edited')).toBe('M100 100L160 100L100 200L100 160L100 100Z')
})

test('a node beside the axis of a turned object is dragged, and not the axis', async () => {
  await canvas.call('add', { type: 'RECT', x: 100, y: 100, width: 60, height: 40 })
  await canvas.call('layAxis', 165, false)
  await open([115, 100], [118, 113])
  await drag([160, 100], [180, 80])
  await canvas.call('finish')
  expect(await outlines()).toEqual(['M100 100L180 80L160 140L100 140L100 100Z'])
  expect(await canvas.call('layAxis', 165, false)).toBeUndefined()
  await canvas.call('clearMarks')
})

test('a finger drags a node, and a second finger that zooms takes nothing along', async () => {
  await canvas.call('add', { type: 'PATH', x: 100, y: 100, dPath: 'M0 0H60V60H0Z' })
  await open([115, 100], [118, 113])
  const layFingers = await openTouch(canvas.page)
  const touch = async (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: Place[]) => {
    await layFingers(type, ...(await Promise.all(places.map(([x, y]) => canvas.call('onScreen', x, y)))))
  }
  await touch('touchStart', [163, 163])
  await touch('touchMove', [165, 164])
  await touch('touchMove', [183, 193])
  await touch('touchEnd')
  const dragged = 'M100 100L160 100L180 190L100 160L100 100Z'
  await expect.poll(() => canvas.call('edited')).toBe(dragged)

  await touch('touchStart', [100, 100])
  await touch('touchMove', [130, 120])
  await touch('touchStart', [130, 120], [200, 50])
  await touch('touchMove', [120, 120], [220, 50])
  await touch('touchEnd', [120, 120])
  await touch('touchMove', [150, 120])
  await touch('touchEnd')
  await expect.poll(() => canvas.call('edited')).toBe(dragged)
})

test('the contours of a path are moved and deleted one by one, and there and back', async () => {
  const dPath = 'M0 0H90V60H0ZM10 10H30V30H10ZM50 10H70V30H50Z'
  const [id] = await canvas.call('add', { type: 'PATH', x: 100, y: 100, dPath, isFill: true, fillRule: 'evenodd' })
  const [before] = await outlines()
  await canvas.call('openContours', id)
  await click(120, 110)
  await drag([110, 115], [110, 115], [120, 135])
  await click(160, 110)
  await canvas.call('removeSelected')
  await canvas.page.waitForTimeout(100)
  await canvas.call('escape')
  const after = 'M100 100L190 100L190 160L100 160ZM120 130L140 130L140 150L120 150Z'
  await expect.poll(outlines).toEqual([after])
  await expect.poll(() => canvas.call('selectedIds')).toEqual([id])
  const steps = async (step: 'undo' | 'redo', count: number) => {
    for (let i = 0; i < count; i++) await canvas.call(step)
    return [await canvas.call('task'), ...(await outlines())]
  }
  const both = `${after}M150 110L170 110L170 130L150 130Z`
  expect(await steps('undo', 1)).toEqual(['SELECT COMPOUND_PATH_EDIT', after])
  expect(await steps('undo', 1)).toEqual(['SELECT COMPOUND_PATH_EDIT', both])
  expect(await steps('undo', 2)).toEqual(['SELECT', before])
  expect(await steps('redo', 2)).toEqual(['SELECT COMPOUND_PATH_EDIT', both])
  expect(await steps('redo', 2)).toEqual(['SELECT', after])

  // Without contours there is no path.
  await canvas.call('openContours', id)
  await canvas.call('selectAll')
  await canvas.call('removeSelected')
  await canvas.call('escape')
  await expect.poll(outlines).toEqual([])
  expect(await steps('undo', 2)).toEqual(['SELECT COMPOUND_PATH_EDIT', after])
  expect(await steps('undo', 1)).toEqual(['SELECT', after])
  expect(await steps('redo', 3)).toEqual(['SELECT'])
})

test('every step among the contours of a path goes back and forth', async () => {
  for (const seed of [1, 2, 3]) {
    expect(await canvas.call('walkAmongContours', 60, seed)).toBeUndefined()
    await canvas.call('finish')
    await canvas.call('reset')
  }
})
