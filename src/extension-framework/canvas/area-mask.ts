import type { ShapeMark } from '@/common/canvas-marks'
import { PathData, type Rect } from '@/geometry'

interface Tone {
  readonly color: number
  readonly alpha: number
}
/** The tones of what can't be used at all, and of what is only told. */
export const MASK_TONES = {
  closed: { color: 0x747a7a, alpha: 0.5 },
  hint: { color: 0xf1f1f1, alpha: 0.6 },
} satisfies Record<string, Tone>

const mask = (path: PathData, tone: Tone): ShapeMark => ({
  kind: 'shape',
  isBelow: true,
  path: path.toString(),
  ...tone,
})

/** Strips of the work area that the machine, or its tool, doesn't reach. */
export const areaMask = (strips: readonly Rect[], tone: Tone = MASK_TONES.closed): ShapeMark =>
  mask(
    strips.reduce((path, { x, y, width, height }) => path.rect(x, y, width, height), new PathData()),
    tone,
  )

/** The corners of a work area whose field is round there. */
export const cornerMask = (width: number, height: number, radius: number, tone: Tone = MASK_TONES.hint): ShapeMark =>
  mask(new PathData().rect(0, 0, width, height).roundRect(0, 0, width, height, radius), tone)
