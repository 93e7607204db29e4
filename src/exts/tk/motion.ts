import { DIRECTION, PROCESSING_MODE, toFixedNumber } from '@lathmere/common'
import { rotateMultipleOf, type Area, type Page } from '@lathmere/framework'
import type { TkProcessSettings } from './process-settings'
import { FOR_GOOD } from './templates'

/** The power that the machine is told, in tenths of a percent. */
export const tenths = (percent: number) => toFixedNumber(percent * 10, 3)

/** Sends the head back to its origin. */
export const originLines = ({ width, height }: Area): string => `M205 X${width} Y${height}\nM28\n`

/** Tells the machine whether the second axis turns a cylinder. */
export const typeCommand = (page: Page, process: TkProcessSettings): string =>
  page.mode === PROCESSING_MODE.LASER_CYLINDER
    ? `M102 S${rotateMultipleOf(page, process.buildParams.rollerMultiple)}`
    : 'M101'

interface JogAbout {
  direction: string
  distance: number
  moveSpeed: number
  area: Area
  isRotary: boolean
  isCrossOn: boolean
  typeCommand: string
  /** Tenths of a percent; absent when the light spot is off. */
  lightPower?: number
}

export function jogLines(about: JogAbout): string {
  const { direction, distance, moveSpeed, area, isRotary, isCrossOn, typeCommand, lightPower } = about
  const isSideways = direction === DIRECTION.LEFT || direction === DIRECTION.RIGHT
  // On a cylinder the second axis turns the object, which moves its surface the other way.
  const isBack = isSideways ? direction === DIRECTION.LEFT : (direction === DIRECTION.TOP) !== isRotary
  const move = `${isSideways ? 'X' : 'Y'}${isBack ? -distance : distance}`
  return [
    'M17 S1',
    'M207 S0',
    isCrossOn ? 'M106 S1' : 'M106 S0',
    `M205 X${area.width} Y${area.height}`,
    isRotary ? typeCommand : 'M101',
    'G92 X0 Y0',
    'G90',
    `G1 ${move} F${toFixedNumber(moveSpeed * 60, 3)} S${lightPower ?? 0}`,
    'M18',
    '',
    ...(lightPower === undefined ? [] : [`M9 S${lightPower} N${FOR_GOOD} \n`]),
  ].join('\n')
}

/** A whole framing program as the one line that the cable takes. */
export const framingLine = (program: string): string => `M206 \n ${program}`.split('\n').join(':') + '\n'

export const lowLightCommand = (isOn: boolean, power: number): string =>
  isOn ? `M9 S${power} N${FOR_GOOD}` : 'M9 S0 N0'
