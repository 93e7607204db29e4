const DELIBERATE = 0.25

const closestAnchor = (anchors: readonly number[], to: number) =>
  anchors.reduce((best, anchor) => (Math.abs(anchor - to) < Math.abs(best - to) ? anchor : best))

/** The stop where a dragged panel comes to rest; a quarter of the way to the next one is enough. */
export function nearestAnchor(anchors: readonly number[], height: number, from = height): number {
  const closest = closestAnchor(anchors, height)
  if (closest !== from || height === from) return closest
  const ahead = anchors.filter((anchor) => (anchor - from) * (height - from) > 0)
  if (!ahead.length) return closest
  const next = closestAnchor(ahead, from)
  return Math.abs(height - from) > Math.abs(next - from) * DELIBERATE ? next : closest
}
