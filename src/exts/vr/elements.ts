import { FILL_PLANNING, PROCESSING_TYPE as TYPE, SCAN_ORDER } from '@lathmere/common'
import { completeElement, type JobElement, type JobParams } from '@lathmere/framework'

export const FASTEST = 'F180000'

/** Facts for the lines before an element. */
export interface ElementHead {
  readonly isPicture: boolean
  /** Switches to the element's light source. */
  readonly lightCommand: string
  /** Place of the beam over a rotary axis (mm); 0 elsewhere. */
  readonly startY: number
  readonly isFrame: boolean
  /** The line by which most machines' programs tell how the laser follows the element. */
  readonly config: string
}

/** Filled shapes may be scanned piece by piece, on the shortest way. */
function directionOf({ processingType }: JobElement, params: JobParams) {
  const { processDirection, dreedyTsp, imageComposite, scanDirection } = params
  const isGreedy = dreedyTsp && imageComposite !== FILL_PLANNING.SMART && processingType === TYPE.FILL_VECTOR_ENGRAVING
  if (!isGreedy) return { ...processDirection }
  const isUpwards = scanDirection === SCAN_ORDER.BOTTOM_TO_TOP
  return { ...processDirection, direct: isUpwards ? SCAN_ORDER.GREEDY_TSP_BOTTOM_TO_TOP : SCAN_ORDER.GREEDY_TSP }
}

/** Gives an element its head, its light and its direction. */
export function writeElement(
  given: JobElement,
  params: JobParams,
  isFrame: boolean,
  head: (about: ElementHead, element: JobElement) => string,
): JobElement {
  const element = completeElement(given, params, {
    head(config, isPicture, taken) {
      const lightCommand = taken.processingLightSource === 'red' ? 'G22' : 'G21'
      return head({ isPicture, lightCommand, startY: params.start.y ?? 0, isFrame, config }, taken)
    },
  })
  return { ...element, processDirection: directionOf(element, params) }
}
