import type { Contour } from './contours'
import { orderCuts } from './cut-order'
import { isPicture, type JobElement, type JobParams, type LaserElement } from './manifest'

/** Work that is burnt in one go: lines of one file, or one or more pictures scanned together. */
interface Step {
  elements: LaserElement[]
  /** Lines that are read already; without them all lines of the file are meant. */
  contours?: Contour[]
}

type Place = [x: number, y: number]

/**
 * Layers first, then priority, then the order of the manifest, or the shortest ways where the plan is left to us. Each
 * step is chosen when it is asked for, from the place where the head then is.
 */
export function* planSteps(
  elements: LaserElement[],
  params: JobParams,
  folder: string,
  place: () => Place,
): Generator<Step> {
  const isFree = params.imageComposite === 'smart' && params.imagePlanning === 'default'
  for (const rank of ranksOf(elements)) {
    const steps = stepsOfRank(rank, params, folder)
    yield* isFree ? nearestFirst(steps, place) : steps
  }
}

/** Elements of one layer and one priority, first those that are burnt first. */
export function ranksOf<Element extends JobElement>(elements: Element[]): Element[][] {
  const ranks = new Map<string, Element[]>()
  const rankOf = ({ layer_id, priority_id }: JobElement) => [layer_id ?? 1, priority_id ?? Infinity]
  for (const element of elements) {
    const key = rankOf(element).join()
    const rank = ranks.get(key) ?? []
    rank.push(element)
    ranks.set(key, rank)
  }
  return [...ranks.values()].sort(([a], [b]) => {
    const [layerA, priorityA] = rankOf(a)
    const [layerB, priorityB] = rankOf(b)
    return layerA - layerB || (priorityA === priorityB ? 0 : priorityA - priorityB)
  })
}

const isCut = (element: LaserElement) => !isPicture(element) && element.planningMode === 'InsideFirst'

function stepsOfRank(elements: LaserElement[], params: JobParams, folder: string): Step[] {
  const pictures = orderPictures(elements.filter(isPicture), params.imagePlanning)
  const groups = groupPictures(pictures, params)
  const started = new Set<LaserElement[]>()
  const cuts = elements.filter(isCut)
  const parts: Step[] =
    cuts.length > 1
      ? orderCuts(cuts, folder).map(({ element, contours }) => ({ elements: [element], contours }))
      : cuts.map((element) => ({ elements: [element] }))
  // Pictures take the places that the manifest has for pictures, in their own order, and so do cuts.
  const places = pictures.values()
  const steps: Step[] = []
  for (const element of elements) {
    if (isCut(element)) {
      steps.push(...parts.splice(0, element === cuts.at(-1) ? parts.length : 1))
      continue
    }
    if (!isPicture(element)) {
      steps.push({ elements: [element] })
      continue
    }
    const group = groups.get(places.next().value!)!
    if (!started.has(group)) steps.push({ elements: group })
    started.add(group)
  }
  return steps
}

interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** Goes on with what is nearest; only what lies over each other keeps its order. */
function* nearestFirst(steps: Step[], place: () => Place): Generator<Step> {
  const waiting = steps.map((step) => ({ step, box: boxOf(step.elements) }))
  while (waiting.length) {
    const [x, y] = place()
    let best = 0
    let shortest = Infinity
    waiting.forEach(({ step, box }, i) => {
      const way = wayTo(box, isPicture(step.elements[0]), x, y)
      if (way >= shortest) return
      for (let earlier = 0; earlier < i; earlier++) if (areOverlapping(waiting[earlier].box, box)) return
      best = i
      shortest = way
    })
    yield waiting.splice(best, 1)[0].step
  }
}

/** A picture is entered at its first line, lines wherever they are nearest. */
const wayTo = ({ left, top, right, bottom }: Box, isPicture: boolean, x: number, y: number) =>
  isPicture
    ? Math.hypot(left - x, top - y)
    : Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom))

const areOverlapping = (a: Box, b: Box) => a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom

/** Without a size an element may lie anywhere. */
function boxOf(elements: LaserElement[]): Box {
  const boxes = elements.map((element): Box => {
    const { x = 0, y = 0 } = element
    const [width, height] = isPicture(element) ? [element.cWidth, element.cHeight] : [element.width, element.height]
    return width != null && height != null
      ? { left: x, top: y, right: x + width, bottom: y + height }
      : { left: -Infinity, top: -Infinity, right: Infinity, bottom: Infinity }
  })
  return {
    left: Math.min(...boxes.map(({ left }) => left)),
    top: Math.min(...boxes.map(({ top }) => top)),
    right: Math.max(...boxes.map(({ right }) => right)),
    bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
  }
}

function orderPictures(pictures: LaserElement[], planning?: string): LaserElement[] {
  const x = (element: LaserElement) => element.x ?? 0
  const top = (element: LaserElement) => element.y ?? 0
  const bottom = (element: LaserElement) => top(element) + (element.cHeight ?? 0)
  if (planning === 'yFirst') return pictures.toSorted((a, b) => top(a) - top(b) || x(a) - x(b))
  if (planning === 'leftBottom') return pictures.toSorted((a, b) => bottom(b) - bottom(a) || x(a) - x(b))
  return pictures
}

function groupPictures(pictures: LaserElement[], params: JobParams): Map<LaserElement, LaserElement[]> {
  const { imageComposite, imageCompositeCoefficient = 3 } = params
  const groups = new Map<LaserElement, LaserElement[]>()
  const open: LaserElement[][] = []
  for (const picture of pictures) {
    const { merge_id, cWidth, cHeight } = picture
    const mayJoin = merge_id != null && merge_id >= 0 && cWidth && cHeight
    const group =
      mayJoin && (imageComposite === 'group' || imageComposite === 'smart')
        ? open.find(
            (members) =>
              members[0].merge_id === merge_id &&
              (imageComposite === 'group' || isWorthwhile([...members, picture], imageCompositeCoefficient)),
          )
        : undefined
    if (group) group.push(picture)
    else open.push([picture])
    groups.set(picture, group ?? open[open.length - 1])
  }
  return groups
}

/**
 * Common scan lines save a turn between two pictures, but the way between them is taken at working speed: it must be
 * shorter than what a turn takes, and at most so many times the way over the pictures.
 */
function isWorthwhile(pictures: LaserElement[], mostEmpty: number): boolean {
  const boxes = pictures.map(({ x = 0, y = 0, cWidth = 0, cHeight = 0 }) => ({
    x,
    y,
    right: x + cWidth,
    bottom: y + cHeight,
  }))
  const heights = [...new Set(boxes.flatMap(({ y, bottom }) => [y, bottom]))].sort((a, b) => a - b)
  let empty = 0
  let burnt = 0
  let turns = 0
  for (let i = 1; i < heights.length; i++) {
    const height = heights[i] - heights[i - 1]
    const row = boxes.filter(({ y, bottom }) => y < heights[i] && bottom > heights[i - 1]).sort((a, b) => a.x - b.x)
    let end = -Infinity
    for (const { x, right } of row) {
      burnt += (right - x) * height
      if (x >= end && end > -Infinity) {
        empty += (x - end) * height
        turns += height
      }
      end = Math.max(end, right)
    }
  }
  // The head slows down and speeds up again, each over this distance and at half the speed.
  const turn = 4 * Math.max(...pictures.map(({ overDist }) => overDist ?? 0))
  return empty <= mostEmpty * burnt && empty < turns * turn
}
