import { toFixedNumber } from '@lathmere/common'
import type { Around, Area, Box } from '@lathmere/framework'

/** Shortest side of a frame that is easily seen (mm); a smaller frame gets strokes to its sides. */
const SHORTEST = 30
/** Speeds in mm/min. */
const FEED = { plain: 24000 * 60, strokes: 16000 * 60 }
/** The power with which the frame is shown, in thousandths. */
const FRAME_POWER_PERMILLE = 64

type Place = readonly [x: number, y: number]

const missing = (length: number) => Math.max(0, toFixedNumber((SHORTEST - length) / 2, 3))
const within = (value: number, limit: number) => Math.min(Math.max(value, 0), limit)

/** Around the box, with a stroke out of the middle of each side that bounds a short way. */
export function framingPath(
  { left, top, width, height }: Pick<Box, 'left' | 'top' | 'width' | 'height'>,
  area: Pick<Area, 'width' | 'height'>,
  { head, tail }: Around,
): string {
  const x = missing(width)
  const y = missing(height)
  const right = left + width
  const bottom = top + height
  const centre = left + width / 2
  const middle = top + height / 2
  const stroke = (length: number, from: Place, to: Place): Place[] => (length ? [from, to, from] : [])
  const places: Place[] = [
    [left, top],
    ...stroke(y, [centre, top], [centre, within(top - y, area.height)]),
    [right, top],
    ...stroke(x, [right, middle], [within(right + x, area.width), middle]),
    [right, bottom],
    ...stroke(y, [centre, bottom], [centre, within(bottom + y, area.height)]),
    [left, bottom],
    ...stroke(x, [left, middle], [within(left - x, area.width), middle]),
    [left, top],
  ]
  const manner = `S${FRAME_POWER_PERMILLE}F${x || y ? FEED.strokes : FEED.plain}`
  const moves = places.map(
    (place, index) => `G${index ? 1 : 0}X${place[0].toFixed(3)}Y${place[1].toFixed(3)}${index === 1 ? manner : ''}`,
  )
  const config = `# blockConfig={"powerFactor": ${FRAME_POWER_PERMILLE / 1000}, "isVector": true}`
  return [head + 'G21', 'G90', config, '', ...moves, tail].join('\n') + '\n'
}
