// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { EnterVecEditorEvent } from '@/common/canvas-events'
import { registerService, type AppServices } from '@/app/services'
import type { DCanvas } from '@/canvas/core/d-canvas'
import { dCanvasManager } from './canvas-manager'
import { NodeViewModel } from './node-view-model'
import type { SelectionInfo } from './panel-selection'

// The page list and the selection are the real classes, joined as the view model expects: both
// work on the same pages. They are imported inside the factory because vi.mock is hoisted above
// the file's imports.
vi.mock('./canvas-manager', async () => {
  const { PageList } = await import('./pages')
  const { PanelSelection } = await import('./panel-selection')
  const pages = new PageList()
  return { dCanvasManager: { pages, selection: new PanelSelection(pages) } }
})
vi.mock('@/app/analytics/sensors-track', () => ({ sensorsTrack() {} }))

// The view model reads the number of decimals as soon as its watcher starts, so the service must
// be registered before one is created.
registerService(
  'settingManager',
  () => ({ unit: ref({ fractionDigits: 2 }) }) as unknown as AppServices['settingManager'],
)

test('the tools show what the selected nodes have in common, and open only what has nodes', async () => {
  const { uiState } = new NodeViewModel()
  const select = async (type: string, ...items: object[]) => {
    dCanvasManager.selection.follow({ selectedJSON: items, groupJSON: { type } } as SelectionInfo)
    // The watcher runs in Vue's next flush, not at once; without this wait the state would still
    // be that of the previous selection.
    await nextTick()
    return uiState
  }
  expect(await select('RECT', { x: 1, y: 2 })).toMatchObject({ enable: true, selectedNum: 1, x: [1], y: [2] })
  expect(await select('TEXT', { x: 1, y: 2 })).toMatchObject({ enable: false })
  expect(await select('GROUP', { x: 1, y: 2 }, { x: 1, y: 2 })).toMatchObject({ enable: false, selectedNum: 2 })
  const kinds = ['STRAIGHT', 'STRAIGHT', 'MIRROR_ANGLE']
  // With two decimals 10.004 and 10.001 both become 10, so three nodes leave two values of x.
  const nodes = [10.004, 10.001, 12].map((x, i) => ({ x, y: 5, cpType: kinds[i] }))
  const shown = { enable: false, selectedNum: 3, x: [10, 12], y: [5], curAnchorType: ['STRAIGHT', 'MIRROR_ANGLE'] }
  expect(await select('ANCHOR_POINT', ...nodes)).toMatchObject(shown)
})

test('without a selection there is nothing to open, and the pen begins all the same', () => {
  const tools = new NodeViewModel()
  const updateEditMode = vi.fn()
  dCanvasManager.pages.setCanvas({ selection: { displays: [] }, modes: { updateEditMode } } as unknown as DCanvas, '')
  // The error comes before the state is updated, which is why isAddMode stays false.
  expect(() => tools.sendEvent(new EnterVecEditorEvent())).toThrow('must select a display object')
  expect(tools.uiState.isAddMode).toBe(false)
  // The pen is chosen before the selection is checked, so an empty one does no harm.
  tools.sendEvent(new EnterVecEditorEvent(true))
  expect(tools.uiState.isAddMode).toBe(true)
  expect(updateEditMode).toHaveBeenCalledWith('PEN')
})
