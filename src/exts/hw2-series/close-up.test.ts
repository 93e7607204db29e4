import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { takeBedPhoto } from '@lathmere/framework'
import { CAMERA } from './camera'
import { closeUpOf, dropStrayCloseUp, layCloseUp, takeCloseUp } from './close-up'
import type { Hw2 } from './info'
import { REACTIONS } from './reactions'

beforeEach(() => {
  vi.stubGlobal(
    'Image',
    class {
      decode = async () => undefined
    },
  )
  vi.stubGlobal('URL', { createObjectURL: () => '', revokeObjectURL: () => undefined })
})
afterEach(() => vi.unstubAllGlobals())

test('a close-up stays with its page, as long as that shows the same part of the bed', async () => {
  const drawn: string[] = []
  const editor = {
    pageId: 'first',
    hasCloseUp: false,
    page: { mode: 'LASER_PLANE', form: { thickness: 3 } },
    markPlace: async () => ({ x: 100, y: 50 }),
    layCloseUp(picture?: unknown) {
      editor.hasCloseUp = !!picture
      drawn.push(`${editor.pageId} ${picture ? 'laid' : 'removed'}`)
    },
    removeCloseUps() {
      editor.hasCloseUp = false
      drawn.push('all removed')
    },
  }
  const files = { write: async () => undefined, getPath: String, readBlob: async () => new Blob() }
  const kit = { correct_HW2: async () => 'straight.png' }
  const router = { currentRoute: { value: { name: 'home' } } }
  const log = { warn: console.warn, error: console.error }
  const app = { editor, files, kit, router, log, show: () => () => undefined }
  const done = async () => undefined
  const driver = {
    isFree: async () => true,
    driveHead: done,
    driveHome: done,
    photo: async () => new Blob(),
    cameraFile: async () => '{}',
  }
  const model = { id: 'HW2', camera: CAMERA, on: REACTIONS }
  const link = { closed: new AbortController().signal }
  const machine = { app, model, driver, link, info: {} } as unknown as Hw2

  await takeCloseUp(machine)
  editor.pageId = 'second'
  editor.page.mode = 'FREE_PLANE'
  dropStrayCloseUp(machine)
  expect(closeUpOf(machine)).toBe(undefined)

  editor.pageId = 'first'
  editor.page.mode = 'LASER_PLANE'
  dropStrayCloseUp(machine)
  await layCloseUp(machine)
  expect(closeUpOf(machine)?.corner).toEqual({ x: 100, y: 50 })
  // A project that is left leaves its pictures.
  editor.hasCloseUp = false
  await layCloseUp(machine)
  expect(drawn.splice(0)).toEqual(['first laid', 'first laid'])

  // By the next photo something else may lie there.
  expect(await takeBedPhoto(machine)).toBe(true)
  await layCloseUp(machine)
  expect(drawn.splice(0)).toEqual(['all removed'])
  await takeCloseUp(machine, { isRenewal: true })

  editor.page.mode = 'FREE_PLANE'
  dropStrayCloseUp(machine)
  expect(drawn).toEqual(['first laid', 'first removed'])
})
