import { PROCESSING_TYPE } from '@lathmere/common'
import { accessoryLines } from '@lathmere/framework'
import { jumpFeed, type LightSource } from '../vr/light'
import type { Vr3Info } from './info'
import { elementHead, programHead, programTail } from './templates'

export type Place = Readonly<Record<'x' | 'y', number>>

/** The part of the bed, in millimetres, that holds all of the pattern. */
export const WINDOW = { x: 96.3, y: 103.3, width: 27.7, height: 14.376 }
/** Middles of the crosses, one for each light source. */
export const CROSSES: Readonly<Record<LightSource, Place>> = {
  blue: { x: 103.2, y: 110.5 },
  red: { x: 117.1, y: 110.5 },
}
const ARM = 2

/** Fast and strong: a fine line on scratch paper that a photo shows. */
const MANNERS: Readonly<Record<LightSource, string>> = { blue: 'S600F60000', red: 'S900F60000' }
const SWITCHES: Readonly<Record<LightSource, string>> = { blue: 'G21', red: 'G22' }

function cross(source: LightSource): string {
  const { x, y } = CROSSES[source]
  const place = (dx: number, dy: number) => `X${(x + dx).toFixed(1)}Y${(y + dy).toFixed(1)}`
  const head = elementHead(
    { isPicture: false, lightCommand: SWITCHES[source], startY: 0, isFrame: false },
    { processingType: PROCESSING_TYPE.VECTOR_ENGRAVING },
  )
  const line = (dx: number, dy: number) => `G0${place(-dx, -dy)}\nG1${place(dx, dy)}${MANNERS[source]}\nG1S0\n`
  return head + line(ARM, 0) + line(0, ARM)
}

export function patternProgram(info: Vr3Info): string {
  const about = { isFrame: false, jumpFeed: jumpFeed(info), accessories: accessoryLines(info).head, infraredHeight: 0 }
  return programHead(about) + cross('blue') + cross('red') + programTail(about)
}
