import type { Point } from '@/geometry'

/** Milliseconds and pixels within which fingers that land and leave have tapped. */
const TAP_TIME = 300
const TAP_WAY = 10

/** Calls back with the middle of two fingers that tap together. */
export function listenForTwoFingerTaps(element: HTMLElement, onTap: (middle: Point) => void): void {
  let tap: { time: number; at: Point } | undefined
  const middleOf = ([a, b]: TouchList | Touch[]): Point => ({
    x: (a.clientX + b.clientX) / 2,
    y: (a.clientY + b.clientY) / 2,
  })
  element.addEventListener('touchstart', ({ touches }) => {
    tap = touches.length === 2 ? { time: performance.now(), at: middleOf(touches) } : undefined
  })
  element.addEventListener('touchmove', ({ touches }) => {
    if (!tap || touches.length !== 2) return
    const { x, y } = middleOf(touches)
    if (Math.hypot(x - tap.at.x, y - tap.at.y) > TAP_WAY) tap = undefined
  })
  element.addEventListener('touchend', ({ touches }) => {
    if (touches.length > 0 || !tap) return
    if (performance.now() - tap.time < TAP_TIME) onTap(tap.at)
    tap = undefined
  })
}
