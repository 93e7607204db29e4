import type { Component } from 'vue'
import { services } from '@/app/services'
import { openBed } from '@/device/screens/camera/photo-settings'
import type { Model } from '@/extension-framework'
import { isPad } from '@/kit'
import CanvasPanel from './canvases/CanvasPanel.vue'
import DrawingBoard from './drawing-board/DrawingBoard.vue'
import LayerPanel from './layers/LayerPanel.vue'
import BatchFillSheet from './sheets/BatchFillSheet.vue'
import InsertImageSheet from './sheets/InsertImageSheet.vue'
import MarkPointSheet from './sheets/MarkPointSheet.vue'
import SnapshotSheet from './sheets/SnapshotSheet.vue'
import ShapesPopup from './shapes/ShapesPopup.vue'

export interface EditorTool {
  id: string
  icon: string
  /** A message key. */
  label: string
  /** Panel that it opens. */
  panel?: Component
  /** What it does at once, where it opens nothing. */
  run?(): unknown
  /** Name by which its use is counted, where it isn't the id. */
  countedAs?: string
  /** Whether the machine has the tool: only some do. */
  isShown?(): boolean
  /** Message key of what stands against its use. */
  obstacle?(): string | undefined
}

const currentModel = (): Partial<Model> => services.deviceManager.machine?.model ?? {}

/** The obstacle of a tool that works in these modes only. */
const findModeObstacle = (modes: readonly string[] = []) =>
  modes.includes(services.processingValues.page.mode) ? undefined : 'app_v2_1_x.switch_lasering_flat'

/** The tools below the canvas. */
export const editorTools: readonly EditorTool[] = [
  {
    id: 'snapshot',
    icon: 'camera',
    label: 'mobile.editor.panel.main.snapshot_preview',
    panel: SnapshotSheet,
    countedAs: 'photoAlignment',
    isShown: () => !!currentModel().camera || !!currentModel().phoneCamera,
    obstacle: () =>
      currentModel().camera || openBed()?.area ? undefined : 'mobile.toast.device_not_support_take_picture',
  },
  {
    id: 'point',
    icon: 'mark-area',
    label: 'device.nl2.measure_processing_area',
    panel: MarkPointSheet,
    isShown: () => !!currentModel().marking,
    obstacle: () => findModeObstacle(currentModel().marking?.modes),
  },
  { id: 'image', icon: 'image', label: 'mobile.editor.panel.main.image', panel: InsertImageSheet },
  {
    id: 'text',
    icon: 'text',
    label: 'mobile.editor.panel.main.text',
    run: () => services.canvasStore.insert.text(),
  },
  { id: 'shape', icon: 'shapes', label: 'mobile.editor.panel.main.shape', panel: ShapesPopup },
  { id: 'graffiti', icon: 'brush', label: 'mobile.editor.panel.main.graffiti', panel: DrawingBoard },
  {
    id: 'batchFill',
    icon: 'grid',
    label: 'device.common.batch_fill.title',
    panel: BatchFillSheet,
    // Batch fill needs a close-up, which phones have no button for.
    isShown: () => isPad() && !!currentModel().batchFill,
    obstacle: () => findModeObstacle(currentModel().batchFill?.modes),
  },
  { id: 'layer', icon: 'layers', label: 'mobile.editor.panel.main.layer', panel: LayerPanel },
  { id: 'canvas', icon: 'pages', label: 'mobile.editor.panel.main.canvas', panel: CanvasPanel },
]
