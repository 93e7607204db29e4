/*
 * Drives the message manager with stubbed toasts and a stubbed modal, in one run whose steps build
 * on each other. It covers closing by name, changing an open toast's text, and handing a name to a
 * callback instead of the modal.
 */
import { expect, test, vi } from 'vitest'
import type { ToastHandle } from '../components'
import { GlobalMessageManager } from './global-message-manager'

const toast = () => ({ close: vi.fn(), message: '' }) as unknown as ToastHandle

test('messages are kept by name until their toast is gone, and screens may take names over', () => {
  const first = toast()
  const route = toast()
  const again = toast()
  const modal = { showMessage: vi.fn(() => first), showVrkToast: vi.fn(() => route) }
  const manager = new GlobalMessageManager(modal)

  manager.showGlobalMessage({ key: 'lid', contentI18nKey: 'open' })
  manager.destroyMessage({ key: 'lid' })
  manager.destroyMessage({ key: 'lid' })
  expect(first.close).toHaveBeenCalledOnce()

  manager.showRouteMessage({ uniqueId: 'step', message: '1' })
  expect(manager.showRouteMessage({ uniqueId: 'step', message: '2' })).toBe(route)
  expect(route.message).toBe('2')
  // The stub never closes by itself, so the test calls the handler that the manager put on it,
  // which frees the name.
  route.onGone?.()
  modal.showVrkToast.mockReturnValue(again)
  expect(manager.showRouteMessage({ uniqueId: 'step', message: '3' })).toBe(again)

  const screen = vi.fn()
  const newer = vi.fn()
  manager.addIgnoreGlobalShowKeys('photo', 'photo')
  // No callback is set yet, so this message is dropped: neither the screen nor the modal hears of
  // it.
  manager.showGlobalMessage({ key: 'photo' })
  manager.addMessageCallback('photo', screen)
  manager.showGlobalMessage({ key: 'photo' })
  manager.destroyMessage({ key: 'photo' })
  expect(screen.mock.calls).toEqual([[{ message: { key: 'photo' } }], [{ isDestroy: true }]])
  expect(modal.showMessage).toHaveBeenCalledOnce()

  // A screen that leaves late does not take the next screen's place away.
  manager.addMessageCallback('photo', newer)
  manager.removeMessageCallback('photo', screen)
  manager.showGlobalMessage({ key: 'photo' })
  expect(newer).toHaveBeenCalledOnce()
})
