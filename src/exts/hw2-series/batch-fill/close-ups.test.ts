import { expect, test, vi } from 'vitest'
import type { Hw2 } from '../info'
import { stitchCloseUps, takeCloseUps } from './close-ups'
import { onStitched, tilesOver, type Box } from './tiles'

vi.mock('@lathmere/common', async (load) => ({ ...(await load<object>()), sleep: async () => undefined }))

const ALL: Box = [55, 0, 600, 305]
const MARGIN = 12.5

test.each<[string, Box, object]>([
  ['as many as it takes', [100, 50, 235, 95], { x: 87.5, y: 37.5, columns: 2, rows: 1 }],
  ['one more for a millimetre', [100, 50, 236, 95], { columns: 3, rows: 1 }],
  ['what the head does not reach is left out', [20, 5, 80, 40], { x: 55, y: 0, width: 80 + MARGIN - 55 }],
  ['the head stands no lower than it can', [100, 10, 150, 300], { y: 0, rows: 4 }],
  ['a piece at the lower end is seen from above', [100, 295, 150, 304], { y: 278, rows: 1 }],
])('%s', (_, pieces, tiles) => {
  expect(tilesOver(pieces, ALL)).toMatchObject(tiles)
})

test('a place on the stitched picture leads back to the bed', () => {
  const { pixelOf, placeOf } = onStitched({ x: 55, y: 10 }, 0.4)
  expect(pixelOf({ x: 65.5, y: 20 })).toEqual([84, 80])
  expect(placeOf([84, 80])).toEqual({ x: 65.5, y: 20 })
})

/** Three close-ups side by side; the second can't be laid straight. */
function createMachine() {
  const driveHome = vi.fn(async () => undefined)
  const qcmHandle = vi.fn(async (_command: string, _request: object) => ({ code: 0 }))
  const app = {
    log: { warn: () => undefined },
    files: { getPath: (path: string) => `/${path}`, write: async () => undefined },
    kit: {
      qcmHandle,
      async correct_HW2(photo: string) {
        if (photo.endsWith('0-1.jpg')) throw new Error('it is blurred')
        return photo.replace('.jpg', '.png')
      },
    },
    editor: { page: { mode: 'LASER_PLANE', form: { thickness: 3 } } },
  }
  const done = async () => undefined
  const driver = {
    cameraFile: async () => '{}',
    shine: done,
    driveHead: done,
    photo: async () => new Blob(),
    driveHome,
  }
  return { machine: { app, driver } as unknown as Hw2, driveHome, qcmHandle }
}
const ROW = tilesOver([100, 50, 300, 95], ALL)

test('a close-up that is missing keeps its place', async () => {
  const { machine, driveHome, qcmHandle } = createMachine()
  const closeUps = await takeCloseUps(machine, ROW, () => undefined, new AbortController().signal)
  await stitchCloseUps(machine.app, closeUps, 0.4)
  const folder = '/camera/batch-fill/'
  const gap = ''
  const pictures = [`${folder}0-0.png`, gap, `${folder}0-2.png`].join()
  expect(qcmHandle.mock.lastCall![1]).toMatchObject({ string_image_path: pictures })
  expect(driveHome).toHaveBeenCalledOnce()
})

test('who cancels sends the head home before the next close-up', async () => {
  const { machine, driveHome } = createMachine()
  const run = new AbortController()
  const taken: string[] = []
  const taking = takeCloseUps(machine, ROW, (number) => (taken.push(number), run.abort()), run.signal)
  await expect(taking).rejects.toThrow()
  expect(taken).toEqual(['1/3'])
  expect(driveHome).toHaveBeenCalledOnce()
})
