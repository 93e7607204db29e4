import { DIRECTION, PROCESSING_MODE, sleep, toFixedNumber } from '@lathmere/common'
import type { ProcessingArea } from '@lathmere/framework'
import { LOCATE_MODE } from './constants'
import { WORD } from './status'
import { FOR_GOOD } from './templates'
import type { TkExt } from './ext'

export interface MoveRequest {
  direction: string
  /** Millimetres. */
  distance?: number
  /** mm/s. */
  moveSpeed?: number
  /** Percent, as the user set it. */
  lightPower?: number
}

/** Older firmware does not say when the head has arrived. */
const SILENT_MOVE = 3000

/** The power that the machine is told, in tenths of a percent. */
const tenths = (percent: number) => toFixedNumber(percent * 10, 3)

/** Sends the head back to its origin. */
export const originLines = ({ width, height }: ProcessingArea): string => `M205 X${width} Y${height}\nM28\n`

export interface JogAbout {
  direction: string
  distance: number
  moveSpeed: number
  area: ProcessingArea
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

/** Drives the head and its light spot while no job runs. */
export class TkMotion {
  constructor(private readonly ext: TkExt) {}

  /** What the head's own scale makes of a setting in percent. */
  getPower(level: number): number {
    const formula = this.ext.lowLightEntry?.formula
    return formula ? formula(level) : level
  }

  async setLowLight({ isLowLight, lightPower }: { isLowLight: boolean; lightPower: number }): Promise<void> {
    const { ext } = this
    const power = tenths(this.getPower(lightPower))
    const command = lowLightCommand(isLowLight, power)
    await ext.apis!.quitLightBurnMode()
    await ext.apis!.setLaserPower(ext.isWifiConnect ? { params: { cmd: command } } : command)
    Object.assign(ext.previewDataSettings, { lowLightOpen: isLowLight, lowLightPower: power })
    ext.deviceInfo = { isLowLight }
  }

  /** Brings the light spot back to how the user has left it. */
  restoreLowLight(): Promise<void> {
    const { deviceInfo, settingParams } = this.ext
    return this.setLowLight({ isLowLight: !!deviceInfo.isLowLight, lightPower: settingParams.lightPower })
  }

  /** Ends when the machine says that the head has arrived. */
  async move(request: MoveRequest): Promise<void> {
    const { ext } = this
    ext.flags.errorSeen = false
    ext.previewDataSettings.isMovingLaserHead = true
    const { base, current } = ext.getCurrentArea(ext.processingMode)
    const area = { width: current.width || base.width, height: current.height || base.height }
    if (request.direction === DIRECTION.CENTER) return this.returnToOrigin(area)
    const { distance, moveSpeed, lightPower } = { ...ext.settingParams, ...request }
    const text = jogLines({
      direction: request.direction,
      distance,
      moveSpeed,
      area,
      isRotary: ext.processingMode === PROCESSING_MODE.LASER_CYLINDER,
      isCrossOn: ext.isCrossOn,
      typeCommand: ext.typeCommand,
      lightPower: ext.needFire ? tenths(this.getPower(lightPower)) : undefined,
    })
    await this.send(text, WORD.IDLE)
  }

  private async returnToOrigin(area: ProcessingArea): Promise<void> {
    const { ext } = this
    ext.deviceInfo = { backToOrigin: true }
    try {
      await this.send(originLines(area), WORD.HOME)
      await ext.lightAfterReturn()
    } finally {
      ext.deviceInfo = { backToOrigin: false }
    }
  }

  private send(text: string, answer: string): Promise<unknown> {
    const { ext } = this
    const write = () => ext.apis!.cmd(ext.isWifiConnect ? { data: { cmd: text } } : text)
    return ext.confirmsMoves ? ext.sendAndWait(answer, write) : write().then(() => sleep(SILENT_MOVE))
  }

  // Framing

  /** Traces the job's outline; the notice is open as long as the machine does. */
  async frame(program: string, timeout?: number): Promise<void> {
    const { ext } = this
    ext.showFramingNotice(true)
    try {
      if (!ext.isWifiConnect) {
        await ext.apis!.enterWalkBorderMode()
        await ext.apis!.cmd(framingLine(program))
        return
      }
      const request = { data: { gcode: program }, url: '?filetype=0', ...(timeout && { timeout }) }
      if (!(await ext.apis!.uploadGcode(request))) throw new Error('the machine refused to frame')
    } catch (error) {
      // Nobody who asks for framing listens to how it went.
      ext.showFramingNotice(false)
      ext.message.error('device.process.request_status_fail')
      throw error
    }
  }

  /** In percent, or none where the job is placed by the cross. */
  framingPower(wanted: number): number {
    const { ext } = this
    const isCross = ext.deviceInfo.gMode === LOCATE_MODE.RED_CROSS
    return this.getPower(isCross ? 0 : wanted || ext.walkBorderConfig.power.default)
  }
}
