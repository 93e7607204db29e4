/** An aligned coordinate, with the extent of what it is aligned with. */
export interface GuideCandidate {
  at: number
  min: number
  max: number
}

export interface GuideSegment {
  at: number
  from: number
  to: number
  /** Bridges a gap, whose width is told. */
  isDistance?: boolean
}

interface Side {
  near?: number
  far?: number
}

/** The best way from the selection's coordinates to a target's: 0 when one is met already. */
export function compareCoordinates(
  own: readonly number[],
  others: readonly number[],
  reach: number,
  accuracy: number,
): { offset: number; aligned: number[] } {
  let offset = reach
  const aligned: number[] = []
  for (const from of own)
    for (const to of others) {
      const way = to - from
      if (Math.abs(way) < accuracy) {
        aligned.push(from)
        offset = 0
      } else if (Math.abs(way) < Math.abs(offset)) offset = way
    }
  return { offset, aligned }
}

/** Lines over the selection, which reaches from low to high, and over all that it is aligned with. */
export function guideSegments(candidates: readonly GuideCandidate[], low: number, high: number): GuideSegment[] {
  const segments: GuideSegment[] = []
  const told = { below: new Set<number>(), above: new Set<number>() }
  for (const at of new Set(candidates.map((candidate) => candidate.at))) {
    const below: Side = {}
    const above: Side = {}
    for (const { min, max } of candidates.filter((candidate) => candidate.at === at)) {
      if (min > high) above.near = Math.min(above.near ?? min, min)
      if (max < low) below.near = Math.max(below.near ?? max, max)
      if (max > high) above.far = Math.max(above.far ?? max, max)
      if (min < low) below.far = Math.min(below.far ?? min, min)
    }
    const reach = ({ near, far }: Side, edge: number, known: Set<number>) => {
      if (far === undefined) return
      // The same gap beside two aligned coordinates is told once.
      if (near === undefined || known.has(near)) return segments.push({ at, from: far, to: edge })
      known.add(near)
      segments.push({ at, from: far, to: near }, { at, from: near, to: edge, isDistance: true })
    }
    reach(below, low, told.below)
    reach(above, high, told.above)
    segments.push({ at, from: low, to: high })
  }
  return segments
}
