import { services } from '@/app/services'
import '@/canvas/core/debug/console-tests'

const canvas = () => services.canvasStore.pages.canvas

/** What a developer works with in the browser's console; the test functions read it too. */
Object.defineProperties(globalThis, {
  dcanvas: { get: canvas },
  Selected: { get: () => canvas()?.selection.displays ?? [] },
  Current: { get: () => canvas()?.selection.displays[0] },
  Objs: { get: () => canvas()?.elements.find() ?? [] },
})
