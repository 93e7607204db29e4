import type { Component } from 'vue'
import CanvasPanel from './canvases/CanvasPanel.vue'
import DrawingBoard from './drawing-board/DrawingBoard.vue'
import LayerPanel from './layers/LayerPanel.vue'
import InsertImageSheet from './sheets/InsertImageSheet.vue'
import ShapesPopup from './shapes/ShapesPopup.vue'

export interface EditorTool {
  id: string
  icon: string
  /** A message key. */
  label: string
  /** What it opens. */
  panel?: Component
}

/** The tools below the canvas. */
export const editorTools: readonly EditorTool[] = [
  { id: 'image', icon: 'image', label: 'mobile.editor.panel.main.image', panel: InsertImageSheet },
  { id: 'text', icon: 'text', label: 'mobile.editor.panel.main.text' },
  { id: 'shape', icon: 'shapes', label: 'mobile.editor.panel.main.shape', panel: ShapesPopup },
  { id: 'graffiti', icon: 'brush', label: 'mobile.editor.panel.main.graffiti', panel: DrawingBoard },
  { id: 'layer', icon: 'layers', label: 'mobile.editor.panel.main.layer', panel: LayerPanel },
  { id: 'canvas', icon: 'pages', label: 'mobile.editor.panel.main.canvas', panel: CanvasPanel },
]
