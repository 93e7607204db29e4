/*
 * Runs a whole batch fill on this computer's path, with the kit, the close-ups and the machine's
 * checks replaced by stubs. The frames that the user draws are queued beforehand, and what he is
 * told is gathered in a list, from which messages also vanish when they are taken back. The tests
 * then compare that list and the result of start.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createTestApp } from '@/extension-framework/machine/test-app'
import type { Hw2 } from '../info'
import { BatchFill } from './batch-fill'

/**
 * Hoisted, because vi.mock is moved above the imports and its factory could not reach an ordinary
 * constant yet.
 */
const kit = vi.hoisted(() => ({ pieces: [] as number[] }))
vi.mock('./algorithm', () => ({
  openFinder: () => ({
    // One answer serves all three questions. The single place in xy_lists makes the count 2, as
    // the sample is counted too.
    find: async () => ({ refer_box: [], region: kit.pieces, xy_lists: [[10, 10]] }),
    close() {},
  }),
}))
vi.mock('./close-ups', () => ({
  takeCloseUps: async () => [],
  stitchCloseUps: async () => '',
  drawCloseUps: async () => undefined,
}))
vi.mock('../checks', () => ({ inFocus: [], readyToDrive: [] }))
// An empty object is enough: the check for a close-up refuses only when there is none.
vi.mock('../close-up', () => ({ closeUpOf: () => ({}), VEIL: {} }))

/**
 * Covers 150,000 mm², more than half of the 600 x 305 area of this mode (91,500), so the frame is
 * asked for again.
 */
const WHOLE_BED = { x: 0, y: 0, width: 500, height: 300 }
const IN_REACH = { x: 100, y: 100, width: 40, height: 40 }
const AT_EDGE = { ...IN_REACH, x: 30 }

let told: unknown[]
let answer: string
let removeDesigns: () => void
const frames: object[] = []
function createFill(): BatchFill {
  const page = { mode: 'LASER_PLANE', form: { mode: 'LASER_PLANE' } }
  const created = createTestApp({
    ask: async ({ content }: { content: string }) => (told.push(content), answer),
    show({ key, values }: { key: string; values?: object }) {
      const message = values ? [key, values] : key
      told.push(message)
      return () => {
        // Compares by identity, so only this very message goes, not another with the same key.
        told = told.filter((each) => each !== message)
      }
    },
    editor: {
      page,
      pageId: 'page',
      isPhotoShown: true,
      motif: { x: 120, y: 120 },
      // Hands out the frames in order. They are not reset between tests, so each test has to use
      // up its own.
      frameArea: async () => frames.shift(),
      placeMotif(_motif: object, _places: object[], _isLasting: boolean, onGone: () => void) {
        removeDesigns = onGone
      },
      layCloseUp() {},
    },
  })
  const model = { camera: { height: () => 0 } }
  const machine = { model, info: {}, app: created.app } as unknown as Hw2
  return new BatchFill(machine, false, () => undefined)
}

beforeEach(() => {
  told = []
  answer = 'yes'
  kit.pieces = [400, 400, 1000, 800]
})

test('a frame around the whole bed is around no piece', async () => {
  frames.push(WHOLE_BED, IN_REACH)
  expect(await createFill().start()).toBe(true)
  expect(told).toContainEqual(['device.common.batch_fill.filled', { count: 2 }])
  // Both frames are used up: the first was turned down, the second taken.
  expect(frames).toEqual([])
  removeDesigns()
  expect(told).not.toContainEqual(['device.common.batch_fill.filled', { count: 2 }])
})

test('the user hears that pieces beyond the reach of the close-ups may be missed, and may take another as sample', async () => {
  kit.pieces = [40, 400, 1000, 800]
  frames.push(AT_EDGE)
  expect(await createFill().start()).toBe(true)
  expect(told).toContain('device.common.batch_fill.sample_at_edge')
  expect(told).toContainEqual(['device.common.batch_fill.filled_to_edge', { count: 2 }])
  answer = 'no'
  frames.push(AT_EDGE)
  expect(await createFill().start()).toBe(false)
})
