/** [left, top, right, bottom] */
export type Box = number[]

const distanceBetween = (a: Box, b: Box) =>
  Math.max(Math.abs(a[0] + a[2] - b[0] - b[2]), Math.abs(a[1] + a[3] - b[1] - b[3])) / 2
const findNearest = <T>(items: readonly T[], far: (item: T) => number): T =>
  items.reduce((best, item) => (far(best) <= far(item) ? best : item))
const widthOf = (boxes: readonly Box[]) => boxes.reduce((sum, [left, , right]) => sum + right - left, 0) / boxes.length

/** A photo is cut by hand: a square counts for the place from which it is less than this share of its side away. */
const REACH = 0.7
/** Squares of the same card differ by less than this share of their side. */
const LIKENESS = 0.15

const endsOf = (boxes: readonly Box[], axis: 0 | 1) => [
  Math.min(...boxes.map((box) => box[axis])),
  Math.max(...boxes.map((box) => box[axis + 2])),
]

/** Another card has its squares elsewhere, or larger ones, or leaves the outer places on both sides free. */
function isOther(places: readonly Box[], boxes: readonly Box[], placed: number): boolean {
  const side = widthOf(places)
  if (placed < 0.9 * boxes.length || Math.abs(widthOf(boxes) / side - 1) > LIKENESS) return true
  return ([0, 1] as const).some((axis) => {
    const [start, end] = endsOf(places, axis)
    const [first, last] = endsOf(boxes, axis)
    return first - start > side && end - last > side
  })
}

/**
 * All squares of a card on its photo, which ends at the card's frame. The card tells where they lie in it, so that no
 * square gets the values of another one, however many were too faint to be found: these lie as far off their place as
 * their neighbours do. Answers nothing when the photo shows another card.
 */
export function findGrid(places: readonly Box[], boxes: readonly Box[]): Box[] | undefined {
  const reach = REACH * widthOf(places)
  const found = places
    .map((place) => ({ place, box: findNearest(boxes, (box) => distanceBetween(place, box)) }))
    .filter(({ place, box }) => distanceBetween(place, box) < reach)
  if (isOther(places, boxes, found.length)) return undefined
  return places.map((place) => {
    const beside = findNearest(found, (each) => distanceBetween(place, each.place))
    return beside.place === place ? beside.box : place.map((edge, i) => edge + beside.box[i] - beside.place[i])
  })
}
