import { BITMAP_MODE, PROCESSING_TYPE as TYPE, SCAN_DIRECTION } from '@/common/enums'
import { toFixedNumber } from '@/common/numbers'
import type { Area } from '../machine/model'
import { overScanDistance } from './over-scan'
import { breakPointToTab, type JobElement, type JobParams } from './values'

const PICTURE_TYPES: readonly string[] = [TYPE.BITMAP_ENGRAVING, TYPE.FILL_VECTOR_ENGRAVING, TYPE.RELIEF]

export const powerFactor = ({ power = 0 }: Pick<JobElement, 'power'>): number => toFixedNumber(power / 1000, 3)

const pictureConfig = (element: JobElement): string => {
  const config = {
    powerFactor: powerFactor(element),
    density: toFixedNumber((element.dpi?.[0] ?? 0) / 25.4, 2),
    power: element.powerMinMaxRange,
    bitmapMode: element.bitmapMode || BITMAP_MODE.Grayscale,
    isVector: false,
  }
  return `# blockConfig=${JSON.stringify(config)}\n`
}

// Blanks and all: some readers of these lines compare them as text.
const lineConfig = (element: JobElement): string =>
  `# blockConfig={"powerFactor": ${powerFactor(element)}, "isVector": true} \n`

/** How high the head works, where the page tells how far away its material lies: a cut can go deeper. */
export const workingHeight = (element: JobElement, focalLen?: number): Pick<JobElement, 'z'> =>
  focalLen === undefined ? {} : { z: focalLen + ((element.cuttingDrop && element.cuttingDropValue) || 0) }

export interface ElementAbout {
  /** The model's lines before an element, around the one that tells how the laser follows it. */
  head(config: string, isPicture: boolean, element: JobElement): string
  /** Area in which the head has to get up to speed beside a picture. */
  area?: Area
}

/** Gives an element its head and what the job's generator needs to know of its motion. */
export function completeElement(
  given: JobElement,
  { accel, processDirection }: JobParams,
  { head, area }: ElementAbout,
): JobElement {
  const element: JobElement = { ...given, processDirection: { ...processDirection }, overDist: 0, tail: '' }
  const { x, y, cWidth: width, cHeight: height, speed = 0, processingType = '' } = element
  const isPicture = PICTURE_TYPES.includes(processingType)
  element.type ??= isPicture ? 'bitmap' : 'Vector'
  const isBitmap = element.type === 'bitmap'
  if (area && width && height) {
    const isVertical = processDirection.direct === SCAN_DIRECTION.TOP_TO_BOTTOM
    element.overDist = overScanDistance({ speed: speed / 60, accel, x, y, width, height }, area, isVertical)
  }
  if (isBitmap && element.bitmapMode === BITMAP_MODE.Grayscale)
    element.power = element.powerMinMaxRange?.[1] ?? element.power
  breakPointToTab(element)
  element.head = head(isBitmap ? pictureConfig(element) : lineConfig(element), isPicture, element)
  return element
}
