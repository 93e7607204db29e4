import { TAGS } from '../machines/hw/bed'
import { compareLines } from '../machines/motion/compare'
import type { Machine } from './harness'
import { readBed } from './ink'

const [FIRST] = TAGS
/** Beside the middle of the first tag, so that a wrong turn is seen (mm). */
export const TAG_DESIGN = [FIRST[0] - 18, FIRST[1] - 10, 16, 8]

/** The design on a tag that lies as this one. */
function outlineOn([x, y, turn]: (typeof TAGS)[number]): number[] {
  const sin = Math.sin((turn * Math.PI) / 180)
  const cos = Math.cos((turn * Math.PI) / 180)
  const left = TAG_DESIGN[0] - FIRST[0]
  const top = TAG_DESIGN[1] - FIRST[1]
  const right = left + TAG_DESIGN[2]
  const bottom = top + TAG_DESIGN[3]
  const corners = [left, top, right, top, right, bottom, left, bottom, left, top]
  return corners.map((_, i) => {
    const dx = corners[i - (i % 2)]
    const dy = corners[i - (i % 2) + 1]
    return i % 2 ? y + dx * sin + dy * cos : x + dx * cos - dy * sin
  })
}

/** How far what is burnt differs from the design on all tags; they may be found a millimetre off. */
export async function compareTags(machine: Machine) {
  const box = { left: 1000, top: 100, right: 5500, bottom: 2300 }
  return compareLines({ box, cells: (await readBed(machine)).read(box) }, TAGS.map(outlineOn), 1)
}
