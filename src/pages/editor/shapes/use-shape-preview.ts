import { onUnmounted, shallowRef } from 'vue'
import { DeApi } from '@/app/services/de-api'
import type { ShapeEntry } from './shape-library'

const HOLD_TIME = 500
export const SHAPE_COLUMNS = 5
export const SHAPE_GAP_PIXELS = 8

/** The cell of a grid at a distance from the first cell's corner; -1 beside the cells. */
function cellAt(x: number, y: number, cell: { width: number; height: number }, count: number): number {
  const column = Math.floor(x / (cell.width + SHAPE_GAP_PIXELS))
  const index = Math.floor(y / (cell.height + SHAPE_GAP_PIXELS)) * SHAPE_COLUMNS + column
  return column >= 0 && column < SHAPE_COLUMNS && index >= 0 && index < count ? index : -1
}

/** A picture that is held is shown large; the view then follows the finger over the other pictures. */
export function useShapePreview() {
  const preview = shallowRef<{ shape: ShapeEntry; cell: DOMRect }>()
  let timer: ReturnType<typeof setTimeout> | undefined
  let isFollowing = false

  function show(grid: HTMLElement, shapes: readonly ShapeEntry[], index: number) {
    const cell = grid.children[index]?.getBoundingClientRect()
    preview.value = cell && { shape: shapes[index], cell }
  }

  function hold(event: TouchEvent, shapes: readonly ShapeEntry[]) {
    release()
    const grid = event.currentTarget as HTMLElement
    const index = [...grid.children].findIndex((cell) => cell.contains(event.target as Node))
    if (index < 0 || event.touches.length > 1) return
    timer = setTimeout(() => {
      isFollowing = true
      show(grid, shapes, index)
      void DeApi.openNative.generateImpactFeedback()
    }, HOLD_TIME)
  }

  function move(event: TouchEvent, shapes: readonly ShapeEntry[]) {
    if (!isFollowing) return clearTimeout(timer)
    // Neither the grid nor the tabs may move below the finger.
    event.preventDefault()
    event.stopPropagation()
    const grid = event.currentTarget as HTMLElement
    const { clientX, clientY } = event.touches[0]
    const panel = grid.parentElement!.getBoundingClientRect()
    if (clientY < panel.top || clientY > panel.bottom) return
    const first = grid.children[0].getBoundingClientRect()
    show(grid, shapes, cellAt(clientX - first.left, clientY - first.top, first, shapes.length))
  }

  function release() {
    clearTimeout(timer)
    isFollowing = false
    preview.value = undefined
  }

  onUnmounted(release)
  return { preview, hold, move, release }
}
