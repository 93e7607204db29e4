import { DIRECTION, PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Area } from '@lathmere/framework'

/** Millimetres. */
export const BED: Area = { width: 430, height: 390, angle: 0 }

const OF_MODES: Readonly<Record<string, Area | undefined>> = {
  [MODE.LASER_CYLINDER]: { ...BED, endlessSides: [DIRECTION.BOTTOM] },
  [MODE.LASER_CONVEYOR_FEEDER]: { width: 430, height: 3050, startY: 0, scaleMode: 'width' },
}

export const areaOf = (mode: string): Area => OF_MODES[mode] ?? BED

/** The way to the material from a head that has risen all the way: on risers, and without them. */
const DISTANCE = { most: 55, risers: 30, spare: 2 }

export const longestDistance = (hasRisers: boolean): number =>
  hasRisers ? DISTANCE.most : DISTANCE.most - DISTANCE.risers + DISTANCE.spare
