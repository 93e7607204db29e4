import { isPicture, type JobElement, type JobParams } from './manifest'

/** What is burnt in one go: one file of lines, or one or more pictures scanned together. */
export interface Step {
  elements: JobElement[]
}

/** Layers first, then priority, then the order of the manifest; pictures as the plan for them says. */
export function planSteps(elements: JobElement[], params: JobParams): Step[] {
  const ranks = new Map<string, JobElement[]>()
  const rankOf = ({ layer_id, priority_id }: JobElement) => [layer_id ?? 1, priority_id ?? Infinity]
  for (const element of elements) {
    const key = rankOf(element).join()
    ranks.get(key)?.push(element) ?? ranks.set(key, [element])
  }
  return [...ranks.values()]
    .sort(([a], [b]) => {
      const [layerA, priorityA] = rankOf(a)
      const [layerB, priorityB] = rankOf(b)
      return layerA - layerB || (priorityA === priorityB ? 0 : priorityA - priorityB)
    })
    .flatMap((rank) => stepsOfRank(rank, params))
}

function stepsOfRank(elements: JobElement[], params: JobParams): Step[] {
  const pictures = orderPictures(elements.filter(isPicture), params.imagePlanning)
  const groups = groupPictures(pictures, params)
  const started = new Set<JobElement[]>()
  // Pictures take the places that the manifest has for pictures, in their own order.
  const places = pictures.values()
  const steps: Step[] = []
  for (const element of elements) {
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

function orderPictures(pictures: JobElement[], planning?: string): JobElement[] {
  const { x, bottom, top } = {
    x: (element: JobElement) => element.x ?? 0,
    top: (element: JobElement) => element.y ?? 0,
    bottom: (element: JobElement) => (element.y ?? 0) + (element.cHeight ?? 0),
  }
  if (planning === 'yFirst') return pictures.toSorted((a, b) => top(a) - top(b) || x(a) - x(b))
  if (planning === 'leftBottom') return pictures.toSorted((a, b) => bottom(b) - bottom(a) || x(a) - x(b))
  return pictures
}

function groupPictures(pictures: JobElement[], params: JobParams): Map<JobElement, JobElement[]> {
  const { imageComposite, imageCompositeCoefficient = 3 } = params
  const groups = new Map<JobElement, JobElement[]>()
  const open: JobElement[][] = []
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
function isWorthwhile(pictures: JobElement[], mostEmpty: number): boolean {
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
