import { BITMAP_MODE, FILL_PLANNING, PROCESSING_TYPE as TYPE, SCAN_ORDER, toFixedNumber } from '@lathmere/common'
import { breakPointToTab, type ElementParams, type Values } from '@lathmere/framework'

/** What the lines before an element tell. */
export interface ElementHead {
  readonly isPicture: boolean
  /** Switches to the element's light source. */
  readonly lightCommand: string
  /** Where the beam stands over a rotary axis; 0 elsewhere. */
  readonly startY: number
  readonly isFrame: boolean
}

const PICTURE_TYPES: readonly string[] = [TYPE.BITMAP_ENGRAVING, TYPE.FILL_VECTOR_ENGRAVING]

/** Filled shapes may be scanned piece by piece, on the shortest way. */
function directionOf({ processingType }: ElementParams, params: Values) {
  const { processDirection, dreedyTsp, imageComposite, scanDirection } = params
  const isGreedy = dreedyTsp && imageComposite !== FILL_PLANNING.SMART && processingType === TYPE.FILL_VECTOR_ENGRAVING
  if (!isGreedy) return { ...processDirection }
  const isUpwards = scanDirection === SCAN_ORDER.BOTTOM_TO_TOP
  return { ...processDirection, direct: isUpwards ? SCAN_ORDER.GREEDY_TSP_BOTTOM_TO_TOP : SCAN_ORDER.GREEDY_TSP }
}

/** Gives an element its head and what the job's generator needs to know of its motion. */
export function completeElement(
  given: ElementParams,
  params: Values,
  isFrame: boolean,
  head: (about: ElementHead, element: ElementParams) => string,
): ElementParams {
  const element: ElementParams = { ...given, overDist: 0, tail: '' }
  const isPicture = PICTURE_TYPES.includes(element.processingType)
  element.type ??= isPicture ? 'bitmap' : 'Vector'
  element.processDirection = directionOf(element, params)
  if (element.type === 'bitmap' && element.bitmapMode === BITMAP_MODE.Grayscale)
    element.power = element.powerMinMaxRange[1]
  breakPointToTab(element)
  const lightCommand = element.processingLightSource === 'red' ? 'G22' : 'G21'
  element.head =
    head({ isPicture, lightCommand, startY: params.start.y, isFrame }, element) +
    (element.type === 'bitmap' ? pictureConfig(element) : lineConfig(element))
  return element
}

const powerFactor = ({ power }: ElementParams) => toFixedNumber(power / 1000, 3)

function pictureConfig(element: ElementParams): string {
  const config = {
    powerFactor: powerFactor(element),
    density: toFixedNumber(element.dpi[0] / 25.4, 2),
    power: element.powerMinMaxRange,
    bitmapMode: element.bitmapMode || BITMAP_MODE.Grayscale,
    isVector: false,
  }
  return `# blockConfig=${JSON.stringify(config)}\n`
}

const lineConfig = (element: ElementParams): string =>
  `# blockConfig={"powerFactor": ${powerFactor(element)}, "isVector": true} \n`
