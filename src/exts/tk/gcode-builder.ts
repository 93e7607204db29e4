import { BaseGcodeBuilder, type BuildOptions } from '@lathmere/framework'
import { completeElements, jobParams, startPointOf } from './job-params'
import { jobHead, jobTail, travelHead } from './templates'
import type { TkExt } from './ext'

/** Writes what the machines expect around and within a job. */
export class TkGcodeBuilder extends BaseGcodeBuilder {
  declare protected readonly ext: TkExt

  /** Of the job, or of its framing while that is what is made or runs. */
  override generalGcodeHeadAndTail({ isWalkBorder }: BuildOptions = {}): void {
    const { ext } = this
    const { source, boundingRect, processMode } = this.parser
    if (isWalkBorder) ext.previewDataSettings.isWalkBorder = true
    const { isWalkBorder: isFraming, startPointId, lowLightPower } = ext.previewDataSettings
    const { width, height } = ext.getCurrentArea(processMode).current
    const isAbsolute = ext.isAbsoluteLocation
    const startPoint = isAbsolute ? undefined : startPointOf(boundingRect, startPointId)
    const { isCrossOn, typeCommand } = ext
    source.updateGcodeHead(jobHead({ isFraming, isCrossOn, width, height, typeCommand, startPoint }))
    source.updateGcodeTail(
      jobTail({
        startPoint,
        lowLightPower: ext.needFire ? lowLightPower : undefined,
        returnsToOrigin: isAbsolute && !isFraming,
      }),
    )
  }

  override genProcessParams({ isWalkBorder }: BuildOptions = {}): void {
    const { ext } = this
    const deviceData = ext.dataSource.currentDeviceData
    this.parser.source.updateProcessParams(
      jobParams({
        deviceData,
        area: ext.getCurrentArea(deviceData.mode).current,
        process: ext.config.process,
        deviceInfo: ext.deviceInfo,
        isWalkBorder: isWalkBorder ?? ext.previewDataSettings.isWalkBorder,
      }),
    )
  }

  override async genProcessElements(): Promise<void> {
    const { ext, parser } = this
    const { elements, params } = parser.source
    completeElements(elements, params, {
      area: ext.getCurrentArea(parser.processMode).current,
      process: ext.config.process,
      power: ext.deviceInfo.power,
      owner: ext.id === 'TK1' ? 'tk1' : 'tk2',
    })
  }

  /** The machine's head and tail are sent around the program, whose own head only tells how it is travelled. */
  override async beforeGenGcode(options: BuildOptions): Promise<any> {
    const { source } = this.parser
    // What a framing has left behind belongs to no job.
    source.updateGcodeHead(travelHead(this.ext.isAbsoluteLocation))
    source.updateGcodeTail('')
    this.genProcessParams({ isWalkBorder: false })
    await this.genProcessElements()
    return super.beforeGenGcode(options)
  }

  override async walkBorderGcode() {
    this.ext.previewDataSettings.isWalkBorder = true
    return super.walkBorderGcode()
  }
}
