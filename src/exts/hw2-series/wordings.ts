import { BITMAP_MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import { accessoryLines, powerFactor, type JobElement } from '@lathmere/framework'
import type { Hw2Info } from './info'

/** The lines of programs in which the models differ. */
export interface Wording {
  /** The machine's name in comments. */
  readonly name: string
  /** The model's own lines in the head of a program. */
  own(info: Hw2Info, accel: number): readonly string[]
  /** Around a job on a measured surface; a round piece turns on an axis. */
  curve(info: Hw2Info, isRound: boolean): Readonly<Record<'own' | 'endMark' | 'ownEnd', readonly string[]>>
  /** Lines about an element for readers of the program, after its head. */
  config(config: string, isPicture: boolean, element: JobElement): string
}

export const HW2_WORDING: Wording = {
  name: 'HW2',
  own: () => [],
  curve: () => ({ own: [], endMark: ['', '# END'], ownEnd: [] }),
  config: (config, isPicture) => (isPicture ? config : `\n${config}\n`),
}

const pictureConfig = (element: JobElement) => {
  const { dpi, powerMinMaxRange: power } = element
  const bitmapMode = element.bitmapMode || BITMAP_MODE.Grayscale
  const density = ((dpi?.[0] ?? 0) / 25.4).toFixed(2)
  return `# blockConfig=${JSON.stringify({ powerFactor: powerFactor(element), density, power, bitmapMode })}\n`
}

export const HW3_WORDING: Wording = {
  name: 'Hw3',
  own: (info, accel) => [accessoryLines(info).head, `M32X${accel}`],
  curve(info, isRound) {
    const reset = ['# LASER_CYLINDER_CURVED_SURFACE must reset U', ...(isRound ? ['G0 U0'] : [])]
    return { own: [accessoryLines(info).head, ...reset], endMark: ['# END', '# Hw3 CURVE'], ownEnd: reset }
  },
  config(config, isPicture, element) {
    const isCut = element.processingType === TYPE.VECTOR_CUTTING
    return `${isPicture ? pictureConfig(element) : `\n${config}`}\nM117S${isCut ? 3 : 1}\n`
  },
}
