import type { JobElement } from '@lathmere/framework'
import type { Nl3Element, Nl3Form } from '../catalogues'
import { HEADS, type HeadName } from '../heads'
import type { Offsets } from '../offsets'
import { toolLines } from './templates'

/** Millimetres of the material for which the places below hold. */
const USUAL_HEIGHT = 3

/**
 * How much higher than the usual material that of the page lies: as an earlier run has found, else as thick as the
 * chosen one is. Thinner sheets are pressed like the usual ones.
 */
export function heightOver({ measuredHeight, material, thickness }: Nl3Form): number {
  const height = measuredHeight ?? (material ? thickness : undefined) ?? USUAL_HEIGHT
  return Math.max(height - USUAL_HEIGHT, 0)
}

/**
 * Place at which a holder's tools touch the usual material, on the axis that lowers them (mm), and grams for a
 * millimetre more.
 */
const HOLDERS = {
  active: { contact: 25, stiffness: 200 },
  passive: { contact: 24.6, stiffness: 100 },
}

/** Values by which the kit leads a tool, under its names (mm and degrees). */
interface ToolWays extends Pick<JobElement, 'angleOffset' | 'angleThreshold' | 'closeOffset'> {
  pressure_step?: number
  lineRangle?: number
  lineWidth?: number
  lineConnect?: boolean
  connectFactor?: number
}
const WAYS: Readonly<Partial<Record<HeadName, ToolWays>>> = {
  // Its point trails behind the axis that turns it.
  ACTIVE_CUT: { angleOffset: 3.1, closeOffset: 1, angleThreshold: 10, pressure_step: 0.1 },
  ACTIVE_DISC: { closeOffset: 2, angleThreshold: 10 },
  ACTIVE_PRESS: { closeOffset: 5 },
  PASSIVE_KNIFE: { closeOffset: 1 },
}
const TURNED: readonly HeadName[] = ['ACTIVE_CUT', 'ACTIVE_DISC']
/** Distance by which tools are lifted between lines (mm); a pen is longer. */
const LIFTED = { pen: 18, others: 20 }

/** A disc cuts longer than its line where it is pressed deeper, and a dragged blade gives way. */
function trailOf(head: HeadName, grams: number): ToolWays {
  if (head === 'PASSIVE_KNIFE') return { angleOffset: grams < 300 ? 0.5 : 0.55 }
  if (head !== 'ACTIVE_DISC') return {}
  return { angleOffset: grams < 1000 ? 0 : grams < 1300 ? -0.8 : grams < 1700 ? -1 : -1.1 }
}

/** Areas are filled with lines as wide as the pen or the press. */
const fillingOf = (width: number, pitch: number): ToolWays => ({
  lineRangle: 90,
  lineWidth: width / 2,
  lineConnect: pitch <= width * 1.2,
  connectFactor: pitch * 2,
})

type ToolElement = JobElement & Pick<Nl3Element, 'brushValue' | 'brushData' | 'pressWidth' | 'lineOffset'>

/** All of these are held by springs: how deep they go follows from the pressure. */
export function toolElement(
  given: JobElement,
  head: HeadName,
  { contact: found, turn }: Offsets,
  height: number,
): JobElement {
  const { cutValue, brushValue, brushData, pressWidth, lineOffset = 0 }: ToolElement = given
  const { isActive } = HEADS[head]
  const { contact, stiffness } = HOLDERS[isActive ? 'active' : 'passive']
  const grams = Number(cutValue ?? brushValue) || 0
  // A project's file may hold a pen for other tools as well: only the pen holder draws with it.
  const pen = head === 'BRUSH' ? brushData : undefined
  const width = pen?.brushWidth ?? pressWidth
  return {
    ...given,
    ...WAYS[head],
    ...trailOf(head, grams),
    ...(width && fillingOf(width, lineOffset)),
    ...(TURNED.includes(head) && { wStart: turn }),
    cutPressure: ((isActive && found) || contact) - height + grams / stiffness,
    empty_Z: Math.max((head === 'BRUSH' ? LIFTED.pen : LIFTED.others) - height, 0),
    ...toolLines({ lineWidth: width, color: pen?.brushColor }),
  }
}
