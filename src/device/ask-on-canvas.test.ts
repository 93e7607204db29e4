import EventEmitter from 'eventemitter3'
import { expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { registerService } from '@/app/services'
import { markPlace, whileHere } from './ask-on-canvas'

class Canvas extends EventEmitter {
  selection = { displays: ['a'], clear: vi.fn(), set: vi.fn() }
  /** Confirmed, the picker tells where it stands. */
  remove = vi.fn((confirms?: boolean) => {
    if (confirms) {
      this.emit('GET_POSITION', { x: 1, y: 2 })
    }
  })
  viewport = { askForPlace: () => this.remove }
}
const canvas = new Canvas()
const page = ref('editor')
const showToast = vi.fn((_options: { confirmCb(): void; closeCb(): void }) => ({ close: vi.fn() }))
registerService('canvasStore', () => ({ pages: { canvas } }) as never)
registerService('modal', () => ({ showToast }) as never)

test.each([
  ['a tap', () => canvas.emit('GET_POSITION', { x: 1, y: 2 }), { x: 1, y: 2 }],
  ['the hint, confirmed', () => showToast.mock.lastCall![0].confirmCb(), { x: 1, y: 2 }],
  ['the hint, closed', () => showToast.mock.lastCall![0].closeCb(), undefined],
  ['the machine, which is lost', (machine: AbortController) => machine.abort(), undefined],
  [
    'another page',
    () => {
      page.value = 'process'
    },
    undefined,
  ],
])('marking a place ends once, by %s', async (_, act, place) => {
  vi.clearAllMocks()
  const machine = new AbortController()
  const marked = markPlace(
    'Tap the place',
    whileHere(() => page.value, machine.signal),
  )
  expect(canvas.selection.clear).toHaveBeenCalledOnce()
  act(machine)
  await nextTick()
  machine.abort()
  canvas.emit('GET_POSITION', { x: 3, y: 4 })
  expect(await marked).toEqual(place)
  expect(canvas.selection.set.mock.calls).toEqual([[['a']]])
  expect(showToast.mock.results[0].value.close).toHaveBeenCalledOnce()
})
