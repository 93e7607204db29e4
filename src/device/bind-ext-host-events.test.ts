import EventEmitter from 'eventemitter3'
import { expect, test, vi } from 'vitest'
import { registerService } from '@/app/services'
import type { DeviceExt } from '@/extension-framework'
import { bindExtHostEvents } from './bind-ext-host-events'

class Canvas extends EventEmitter {
  selected = ['a']
  clearSelected = vi.fn()
  executeSelect = vi.fn()
  /** Confirmed, the picker tells where it stands. */
  remove = vi.fn((confirms?: boolean) => void (confirms && this.emit('GET_POSITION', { x: 1, y: 2 })))
  setupAssistantEle = () => this.remove
}
const canvas = new Canvas()
const showToast = vi.fn((_options: { confirmCb(): void; closeCb(): void }) => ({ close: vi.fn() }))
registerService('canvasStore', () => ({ currentCanvas: canvas }) as never)
registerService('deviceManager', () => ({}) as never)
registerService('modal', () => ({ showToast }) as never)

test.each([
  ['a tap', () => canvas.emit('GET_POSITION', { x: 1, y: 2 }), { x: 1, y: 2 }],
  ['the hint, confirmed', () => showToast.mock.lastCall![0].confirmCb(), { x: 1, y: 2 }],
  ['the hint, closed', () => showToast.mock.lastCall![0].closeCb(), { isCancel: true }],
  ['the machine, which is lost', (ext: EventEmitter) => ext.emit('disconnect'), { isCancel: true }],
])('marking a place ends once, by %s', (_, act, outcome) => {
  vi.clearAllMocks()
  const ext = new EventEmitter()
  const done = vi.fn()
  ext.on('MARK_POSITION_DONE', done)
  bindExtHostEvents(ext as unknown as DeviceExt)
  ext.emit('SET_KEEP_ALIVE_MESSAGE', { scene: 1, content: 'Tap the place' })
  ext.emit('MARK_POSITION', {})
  expect(canvas.clearSelected).toHaveBeenCalledOnce()
  act(ext)
  ext.emit('disconnect')
  canvas.emit('GET_POSITION', { x: 3, y: 4 })
  expect(done.mock.calls).toEqual([[outcome]])
  expect(canvas.executeSelect).toHaveBeenCalledWith(['a'])
  expect(showToast.mock.results[0].value.close).toHaveBeenCalled()
})
