import type { CanvasMark, SignMark } from '@/common/canvas-marks'
import type { Point } from '@/geometry'
import type { Page } from '../job/job'
import { marksOf } from '../marking/marks'
import { outlineOf } from '../marking/shapes'

const LINE = 0x333333
const DISC = { path: 'M12 0A12 12 0 1 0 12 24A12 12 0 1 0 12 0Z', color: 0xe9224a }

const dot = ({ x, y }: Point): SignMark[] => [
  { ...DISC, kind: 'sign', x, y, size: 12, alpha: 0.2 },
  { ...DISC, kind: 'sign', x, y, size: 4 },
]

/** What the user has marked on the material: designs fall into line with it. */
export const markedShapes = (page: Page): readonly CanvasMark[] =>
  marksOf(page).flatMap((shape) => [
    { kind: 'shape', path: outlineOf(shape), color: LINE, isOutline: true, isGuide: true },
    ...shape.points.flatMap(dot),
  ])
