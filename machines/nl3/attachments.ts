import type { Piece } from '../motion/family'

/** The diameter of the cylinder that lies or is held there (mm). */
export const CYLINDER_DIAMETER = 50
/** The way of the U axis for a turn in the chuck. */
const TURN = 128 / 0.6

export type Attachment = 'none' | 'roller' | 'chuck'

/** Attachments that turn a cylinder under the head; a roller takes millimetres of its surface. */
export const ATTACHMENTS: Record<Attachment, { label: string; piece?: Piece }> = {
  none: { label: 'None' },
  roller: { label: 'Roller', piece: { along: 'Y', at: (u) => u } },
  chuck: { label: 'Chuck', piece: { along: 'Y', at: (u) => (-u * Math.PI * CYLINDER_DIAMETER) / TURN } },
}
