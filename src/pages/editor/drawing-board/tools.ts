import { ButtonNames } from '@/common/analytics-names'
import type { DrawingTool } from './drawing-sheet'

export interface ToolEntry {
  id: DrawingTool
  icon: string
  /** Message keys. */
  name: string
  sizeName: string
  /** Sizes in pixels of the screen. */
  min: number
  max: number
  size: number
  button: string
  slider: string
}

export const DRAWING_TOOLS: readonly ToolEntry[] = [
  {
    id: 'pen',
    icon: 'edit',
    name: 'mobile.graffiti.pen',
    sizeName: 'mobile.graffiti.pen_size',
    min: 4,
    max: 20,
    size: 6,
    button: ButtonNames.brush,
    slider: ButtonNames.brushSize,
  },
  {
    id: 'eraser',
    icon: 'eraser',
    name: 'mobile.graffiti.erase',
    sizeName: 'mobile.graffiti.erase_size',
    min: 10,
    max: 100,
    size: 40,
    button: ButtonNames.eraser,
    slider: ButtonNames.eraserSize,
  },
]
