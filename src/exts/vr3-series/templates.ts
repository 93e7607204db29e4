import { BITMAP_MODE, PROCESSING_MODE, PROCESSING_TYPE, toFixedNumber } from '@lathmere/common'
import { joinLines, powerFactor, type JobElement, type JobParams } from '@lathmere/framework'
import { FASTEST, type ElementHead } from '../vr/elements'

export interface ProgramAbout {
  isFrame: boolean
  /** The speed between the lines, in mm/min. */
  jumpFeed: number
  /** Lines that tell accessories how to run. */
  accessories: string
  /** Way of a rotary attachment's axis for a millimetre around the object. */
  turn?: number
  belt?: { multiple: number; angle: number; /** Place of the beam over it (mm). */ x: number }
  /** Millimetres by which the head is lowered or raised for the infrared source. */
  infraredHeight: number
}

const BELT_FEED = 9600

const moveHead = (distance: number) => distance !== 0 && ['G102', 'G91', `G0Z${distance}F600`, 'G103'].join('\n')

export function programHead(about: ProgramAbout): string {
  const { isFrame, jumpFeed, accessories, turn, belt, infraredHeight } = about
  const usesAttachment = !!belt || turn !== undefined
  return joinLines(
    ...(isFrame ? [] : ['G4M1', accessories]),
    '# QX402 HEAD',
    `G0 F${jumpFeed}`,
    'M4 S0',
    `G1 ${FASTEST}`,
    (!isFrame || usesAttachment) && 'G0 X0 Y0',
    // A frame only points.
    isFrame && 'M114 S1',
    turn !== undefined && `M535U${turn}`,
    usesAttachment && (belt ? `G100 F${BELT_FEED}` : 'G100 '),
    ...(belt ? [`M535U${belt.multiple}`, `M536U${belt.angle}`, `G0 X${belt.x}`] : []),
    moveHead(infraredHeight),
    ...(infraredHeight ? ['G90', `G0 F${jumpFeed}`] : []),
  )
}

export const programTail = ({ turn, belt, infraredHeight }: ProgramAbout): string =>
  joinLines(
    '# END',
    '# QX402 TAIL',
    ...(belt || turn !== undefined ? ['G0 U0', 'G101'] : []),
    moveHead(-infraredHeight),
    'G90',
    'G0 S0',
    `G0 ${FASTEST}`,
    `G1 ${FASTEST}`,
    'M536 U0',
    'M6 P1',
  )

const WAIT = 'G4M1'
/** The types that are burnt dot by dot. */
const DOTTED: readonly string[] = [PROCESSING_TYPE.BITMAP_ENGRAVING, PROCESSING_TYPE.RELIEF]

export const elementHead = (
  { isPicture, lightCommand, startY, isFrame }: Omit<ElementHead, 'config'>,
  { frequency, processingType = '' }: Pick<JobElement, 'frequency' | 'processingType'>,
): string =>
  joinLines(
    `# QX402 ${isPicture ? 'BITMAP' : 'VECTOR'} HEAD`,
    '# motion_start',
    startY !== 0 && `G0Y${startY}`,
    !isFrame && WAIT,
    lightCommand,
    !isPicture && 'G90',
    `G0Q${frequency || 30}`,
    ...(isFrame ? [] : [WAIT, DOTTED.includes(processingType) ? 'M523P10' : 'M523P40']),
  )

/** Lines that tell how the laser follows an element. The machine's own readers compare them as text, blanks and all. */
export function elementConfig(element: JobElement, { accel, start }: JobParams, mode: string): string {
  const factor = powerFactor(element)
  if (element.type !== 'bitmap')
    return `# blockConfig={"powerFactor": ${factor}, "isVector": true, "crossDot": false} \n`
  const config = {
    powerFactor: factor,
    overDist: element.overDist,
    accel,
    density: toFixedNumber((element.dpi?.[0] ?? 0) / 25.4, 4),
    power: element.powerMinMaxRange,
    bitmapMode: element.bitmapMode || BITMAP_MODE.Grayscale,
    crossDot:
      mode === PROCESSING_MODE.CONVEYOR_EXTENSION && element.processingType === PROCESSING_TYPE.BITMAP_ENGRAVING,
    startX: start.x,
    isVector: false,
  }
  return `# blockConfig=${JSON.stringify(config)}\n`
}
