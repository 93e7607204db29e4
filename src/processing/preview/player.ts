export interface Place {
  x: number
  y: number
}

/** Consecutive points of a toolpath. */
export interface Track {
  /** Way that the head has travelled at each point; never less than at the one before. */
  distances: ArrayLike<number>
  placeOf(index: number): Place
}

/** The toolpath of one program. */
export interface Section {
  tracks: Track[]
  /** Shows the path up to a distance. */
  reveal(distance: number): void
}

const STEP_TIME = 16

const lengthOf = ({ tracks }: Section): number => {
  const distances = tracks.at(-1)?.distances
  return distances?.length ? distances[distances.length - 1] : 0
}

/** The first index at which the test holds; it holds for all that follow. */
function firstIndex(count: number, test: (index: number) => boolean): number {
  let low = 0
  let high = count
  while (low < high) {
    const middle = (low + high) >> 1
    if (test(middle)) high = middle
    else low = middle + 1
  }
  return low
}

/** Where the head is when it has travelled so far. */
export function headPlace(tracks: Track[], distance: number): Place | undefined {
  if (distance <= 0) return tracks[0]?.placeOf(0)
  const reaches = ({ distances }: Track) => distances[distances.length - 1] >= distance
  const track = firstIndex(tracks.length, (index) => reaches(tracks[index]))
  if (track === tracks.length) return undefined
  const { distances, placeOf } = tracks[track]
  const next = firstIndex(distances.length, (index) => distances[index] >= distance)
  const before = next ? tracks[track] : tracks[track - 1]
  if (!before) return placeOf(0)
  const last = next ? next - 1 : before.distances.length - 1
  const from = before.placeOf(last)
  const to = placeOf(next)
  const length = Math.hypot(to.x - from.x, to.y - from.y)
  if (!length) return from
  const share = Math.max(distance - before.distances[last], 0) / length
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }
}

/** Lets the toolpaths of a job grow one after another, as the machine would draw them. */
export class PathPlayer {
  readonly total: number
  /** Travelled distance on the way through all sections. */
  position = 0
  /** Units of distance in a step. */
  speed = 1
  private readonly lengths: number[]
  private frame: number | undefined
  private lastStep = 0

  constructor(
    private readonly sections: Section[],
    /** The head has moved; there is no place in an empty job. */
    private readonly onMove: (position: number, head: Place | undefined) => void,
  ) {
    this.lengths = sections.map(lengthOf)
    this.total = this.lengths.reduce((sum, length) => sum + length, 0)
    this.showAll()
  }

  get isPlaying(): boolean {
    return this.frame !== undefined
  }

  play(): void {
    this.pause()
    if (this.position >= this.total) this.moveTo(0)
    this.frame = requestAnimationFrame(this.step)
  }

  pause(): void {
    if (this.frame !== undefined) cancelAnimationFrame(this.frame)
    this.frame = undefined
  }

  /** Playing ends with it. */
  goTo(position: number): void {
    this.pause()
    this.moveTo(position)
  }

  /** The whole toolpath, from which playing begins anew. */
  showAll(): void {
    this.pause()
    this.sections.forEach((section, index) => section.reveal(this.lengths[index]))
    this.position = 0
    this.onMove(0, this.sections[0] && headPlace(this.sections[0].tracks, 0))
  }

  private readonly step = (time: number): void => {
    this.frame = requestAnimationFrame(this.step)
    // Displays differ; on the quicker ones every second frame moves the head.
    if (time - this.lastStep < STEP_TIME) return
    this.lastStep = time
    const position = Math.min(this.position + this.speed, this.total)
    if (position >= this.total) this.pause()
    this.moveTo(position)
  }

  private moveTo(position: number): void {
    this.position = Math.min(Math.max(position, 0), this.total)
    let start = 0
    let head: Place | undefined
    this.sections.forEach((section, index) => {
      const length = this.lengths[index]
      const distance = Math.min(Math.max(this.position - start, 0), length)
      section.reveal(distance)
      if (!head && this.position <= start + length) head = headPlace(section.tracks, distance)
      start += length
    })
    this.onMove(this.position, head)
  }
}
