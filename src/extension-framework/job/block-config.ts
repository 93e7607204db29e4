import { BITMAP_MODE, PROCESSING_TYPE as TYPE, SCAN_DIRECTION } from '@/common/enums'
import { toFixedNumber } from '@/common/numbers'
import type { Area, Values } from '../machine/model'
import { overScanDistance } from './over-scan'
import { breakPointToTab, type ElementParams } from './values'

const PICTURE_TYPES: readonly string[] = [TYPE.BITMAP_ENGRAVING, TYPE.FILL_VECTOR_ENGRAVING, TYPE.RELIEF]

export const powerFactor = ({ power }: ElementParams): number => toFixedNumber(power / 1000, 3)

const pictureConfig = (element: ElementParams): string => {
  const config = {
    powerFactor: powerFactor(element),
    density: toFixedNumber(element.dpi[0] / 25.4, 2),
    power: element.powerMinMaxRange,
    bitmapMode: element.bitmapMode || BITMAP_MODE.Grayscale,
    isVector: false,
  }
  return `# blockConfig=${JSON.stringify(config)}\n`
}

// Blanks and all: some readers of these lines compare them as text.
const lineConfig = (element: ElementParams): string =>
  `# blockConfig={"powerFactor": ${powerFactor(element)}, "isVector": true} \n`

/** How high the head works, where the page tells how far away its material lies: a cut can go deeper. */
export const workingHeight = (element: ElementParams, focalLen?: number): Values =>
  focalLen === undefined ? {} : { z: focalLen + ((element.cuttingDrop && element.cuttingDropValue) || 0) }

export interface ElementAbout {
  /** The model's lines before an element, around the one that tells how the laser follows it. */
  head(config: string, isPicture: boolean, element: ElementParams): string
  /** Where the head has to get up to speed beside a picture. */
  area?: Area
}

/** Gives an element its head and what the job's generator needs to know of its motion. */
export function completeElement(
  given: ElementParams,
  { accel, processDirection }: Values,
  { head, area }: ElementAbout,
): ElementParams {
  const element: ElementParams = { ...given, processDirection: { ...processDirection }, overDist: 0, tail: '' }
  const { x, y, cWidth: width, cHeight: height } = element
  const isPicture = PICTURE_TYPES.includes(element.processingType)
  element.type ??= isPicture ? 'bitmap' : 'Vector'
  const isBitmap = element.type === 'bitmap'
  if (area && width && height) {
    const isVertical = processDirection.direct === SCAN_DIRECTION.TOP_TO_BOTTOM
    element.overDist = overScanDistance({ speed: element.speed / 60, accel, x, y, width, height }, area, isVertical)
  }
  if (isBitmap && element.bitmapMode === BITMAP_MODE.Grayscale)
    element.power = element.powerMinMaxRange?.[1] ?? element.power
  breakPointToTab(element)
  element.head = head(isBitmap ? pictureConfig(element) : lineConfig(element), isPicture, element)
  return element
}
