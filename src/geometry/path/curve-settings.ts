import { reportFault } from '@/common/faults'

/** Limits for cutting curves into straight pieces; one record for all canvases. */
interface CurveSegmentation {
  /** Longest wanted piece. */
  maxLength: number
  minSegments: number
  maxSegments: number
}

const curveSettings: CurveSegmentation & { adaptive: boolean; epsilon: number } = {
  adaptive: true,
  maxLength: 10,
  minSegments: 50,
  maxSegments: 2048,
  epsilon: 0.0001,
}

export const GRAPHICS_CURVES_QUALITY = { BEST: 'best', HIGH: 'high', MEDIUM: 'medium' } as const

const getCurveSegmentation = ({
  maxLength,
  minSegments,
  maxSegments,
}: CurveSegmentation = curveSettings): CurveSegmentation => ({ maxLength, minSegments, maxSegments })

/** Takes positive finite values and leaves the others as they are. */
export function setCurveSegmentation(
  values: Partial<CurveSegmentation>,
  target: CurveSegmentation = curveSettings,
): void {
  for (const key of ['maxLength', 'minSegments', 'maxSegments'] as const) {
    const value = values[key]
    if (value !== undefined && Number.isFinite(value) && value > 0) target[key] = value
  }
}

/** Runs a function under other values. Without values it does not run; its errors are logged. */
export function withCurveSegmentation<T>(
  fn: () => T,
  values?: Partial<CurveSegmentation> | null,
  target: CurveSegmentation = curveSettings,
): T | undefined {
  if (!values) return undefined
  const saved = getCurveSegmentation(target)
  try {
    setCurveSegmentation(values, target)
    return fn()
  } catch (error) {
    reportFault('A calculation with curves failed:', error)
    return undefined
  } finally {
    setCurveSegmentation(saved, target)
  }
}

export interface CurveSegmentOptions {
  /** Count pieces by the curve's length. */
  adaptive?: boolean | null
  maxLength?: number | null
  minSegments?: number | null
  maxSegments?: number | null
  epsilon?: number | null
  /** Zoom: a larger scale asks for shorter pieces. */
  scale?: number | null
  /** Pieces of a curve without a length, and of every curve when not adaptive. */
  defaultSegments?: number | null
  /** Largest distance between curve and chord. When set, it alone decides the number of pieces. */
  tolerance?: number | null
}

/** The settings of one flattening, with the shared ones of the moment as defaults. */
export class CurveSegmentSettings {
  readonly adaptive: boolean
  readonly minSegments: number
  readonly maxSegments: number
  readonly epsilon: number
  readonly scale: number
  readonly defaultSegments: number
  readonly tolerance: number | undefined
  private storedMaxLength: number

  constructor(options: CurveSegmentOptions = {}) {
    this.adaptive = options.adaptive ?? curveSettings.adaptive
    this.storedMaxLength = options.maxLength ?? curveSettings.maxLength
    this.minSegments = options.minSegments ?? curveSettings.minSegments
    this.maxSegments = options.maxSegments ?? curveSettings.maxSegments
    this.epsilon = options.epsilon ?? curveSettings.epsilon
    this.scale = options.scale ?? 1
    this.defaultSegments = options.defaultSegments ?? 20
    this.tolerance = options.tolerance ?? undefined
  }

  get maxLength(): number {
    return this.storedMaxLength / this.scale
  }

  set maxLength(value: number) {
    this.storedMaxLength = value
  }

  countSegments(length: number, defaultCount = this.defaultSegments): number {
    if (!this.adaptive || !length) return defaultCount
    const count = Math.ceil(length / this.maxLength)
    return Math.min(Math.max(count, this.minSegments), this.maxSegments)
  }

  /** Pieces for a chord error, from the curve's bend: k x the largest second difference of its control points. */
  countByTolerance(bend: number): number {
    return Math.min(Math.max(1, Math.ceil(Math.sqrt(bend / this.tolerance!))), this.maxSegments)
  }
}
