import { DIRECTION, PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Area } from '@lathmere/framework'

/** The bed in millimetres. The camera sees the bed from behind. */
export const BED: Area = { width: 490, height: 290, angle: 180 }

/** A cylinder lies along the bed, and its designs go round it. */
const CYLINDER: Area = { width: 290, height: 490, angle: 270, endlessSides: [DIRECTION.RIGHT] }

export const areaOf = ({ mode }: { mode: string }): Area => (mode === MODE.LASER_CYLINDER ? CYLINDER : BED)
