import { PROCESSING_TYPE as TYPE } from '@lathmere/common'
import type { Program, TimeFacts } from '@lathmere/framework'

const CLASSES: Readonly<Record<string, number | undefined>> = {
  [TYPE.VECTOR_ENGRAVING]: 0,
  [TYPE.FILL_VECTOR_ENGRAVING]: 1,
  [TYPE.VECTOR_CUTTING]: 2,
  [TYPE.BITMAP_ENGRAVING]: 3,
}
const MIXED = 4

/** The class of a program by which the kit estimates its time. */
export function workingTypeOf({ elements }: Program): TimeFacts {
  const [first, ...others] = new Set(elements.map(({ params }) => params.processingType))
  return { workingType: others.length ? MIXED : CLASSES[first] }
}
