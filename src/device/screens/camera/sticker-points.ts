import type { Point } from '@/geometry'

/** The stickers that tell a photo's place, as far as the user has marked them. */
export interface Stickers {
  readonly marked: readonly Point[]
  /** The last one was undone last. */
  readonly undone: readonly Point[]
}

export const STICKER_COUNT = 4
export const NO_STICKERS: Stickers = { marked: [], undone: [] }

export const isComplete = ({ marked }: Stickers): boolean => marked.length === STICKER_COUNT

/** The message key of what is wrong with the next sticker. They are marked row by row. */
export function refusalOf({ marked }: Stickers, { x, y }: Point): string | undefined {
  const [first, second, third] = marked
  const last = marked.at(-1)
  if (!last) return undefined
  if (last.x === x && last.y === y) return 'editor.sticker.location_repeat_error'
  const isBelow = () => y > Math.min(first.y, second.y)
  let isInOrder: boolean
  if (!second) isInOrder = x > first.x
  else if (!third) isInOrder = isBelow() && x < second.x
  else isInOrder = isBelow() && x > Math.max(first.x, third.x)
  return isInOrder ? undefined : 'editor.sticker.calibration_order_error'
}

export const markSticker = ({ marked }: Stickers, point: Point): Stickers => ({
  marked: [...marked, point],
  undone: [],
})

export const undoMark = ({ marked, undone }: Stickers): Stickers => ({
  marked: marked.slice(0, -1),
  undone: [...undone, ...marked.slice(-1)],
})

export const redoMark = ({ marked, undone }: Stickers): Stickers => ({
  marked: [...marked, ...undone.slice(-1)],
  undone: undone.slice(0, -1),
})
