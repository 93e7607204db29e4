/** Two fingers on a picture. */
export interface Pinch {
  readonly distance: number
  readonly x: number
  readonly y: number
}

/** Enlargement of a picture, and the way by which it is moved then, in pixels of its own. */
interface View {
  readonly scale: number
  readonly x: number
  readonly y: number
}

const LARGEST = 6
export const WHOLE: View = { scale: 1, x: 0, y: 0 }

export function pinchOf([first, second]: readonly Pick<Touch, 'clientX' | 'clientY'>[]): Pinch {
  const width = second.clientX - first.clientX
  const height = second.clientY - first.clientY
  return { distance: Math.hypot(width, height), x: first.clientX + width / 2, y: first.clientY + height / 2 }
}

/** The picture follows the fingers, and grows faster than they part. */
export function pinched({ scale, x, y }: View, from: Pinch, to: Pinch): View {
  const growth = 1 + 2 * (to.distance / Math.max(from.distance, 1) - 1)
  const next = Math.min(Math.max(scale * growth, WHOLE.scale), LARGEST)
  return { scale: next, x: x + (to.x - from.x) / next, y: y + (to.y - from.y) / next }
}
