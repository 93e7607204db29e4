const SLIP = { mouse: 3, finger: 8 }

/** Pixels that a pointer may move in a click or a tap: a mouse slips, and a finger trembles. Beyond them it drags. */
export const slipOf = (pointerType: string): number => (pointerType === 'mouse' ? SLIP.mouse : SLIP.finger)
