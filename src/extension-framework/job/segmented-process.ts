import { groupBy } from 'es-toolkit'
import { PROCESSING_EVENT } from '@/common/enums'
import type { DeviceExt } from '../core/device-ext'
import type { GenerationReply, GenerationRequest } from './base-gcode-builder'
import type { ElementParams } from './values'

interface LayerEntry {
  id: string
  layer_id: number
  layerTag: string
  time?: number
  isDone?: boolean
  timeUse?: number
}

const fileOf = (id: string, name: string) => `layerSegment-${id}-${name}`
const INPUT = 'task/originalData/'

/** A screen-print job that is burnt one layer after the other, with one program for each. */
export class SegmentedProcess {
  layerOrder: ElementParams[][] = []

  constructor(private readonly ext: DeviceExt) {}

  get isScreenPrint(): boolean {
    const { dataSource } = this.ext
    const { isProcessByLayer, segmentedProcessing } = dataSource?.currentModeData ?? {}
    return dataSource?.currentDeviceData?.mode === 'SCREEN_PRINT' && !!isProcessByLayer && !!segmentedProcessing
  }

  private get layers(): LayerEntry[] {
    return this.ext.extInfo.layerOrder ?? []
  }
  private get current(): number {
    return this.ext.extInfo.currentProcessLayer ?? 0
  }
  private get isDone(): boolean {
    return this.layers.every(({ isDone }) => isDone)
  }
  private get task(): any {
    return this.ext.taskManager.getTask(this.ext.deviceInfo.snCode)
  }

  async buildManifestsByLayer(): Promise<void> {
    const { ext } = this
    const { source } = ext.dataParser
    const layers = groupBy(structuredClone(source.elements as ElementParams[]), ({ layer_id }) => layer_id)
    this.layerOrder = Object.values(layers).sort(([a], [b]) => a.layer_id - b.layer_id)
    if (!ext.isInProcessing || !ext.extInfo.layerOrder)
      ext.extInfo = {
        currentProcessLayer: 0,
        layerOrder: this.layerOrder.map(([{ id, layer_id, layerTag }]) => ({ id, layer_id, layerTag })),
      }
    for (const elements of this.layerOrder) {
      source.elements = elements
      ext.gcodeBuilder.generalGcodeNote()
      await ext.gcodeBuilder.genProcessElements()
      await ext.dataParser.setup(INPUT, fileOf(elements[0].id, 'manifest.json'))
    }
  }

  /** Answers the last reply with the programs of all layers; one that fails fails the job. */
  async genProcessGcode(request: GenerationRequest): Promise<GenerationReply> {
    const programs: string[] = []
    let last: GenerationReply = { code: 0 }
    let failure: GenerationReply | undefined
    for (const [{ id }] of this.layerOrder) {
      last = await this.ext.deviceContext.qcm.genGCode({
        ...request,
        inputDir: INPUT,
        outputFile: `task/${fileOf(id, 'gcode.txt')}`,
        manifestName: fileOf(id, 'manifest.json'),
      })
      if (last.code === 0) programs.push(last.gcode as string)
      else failure ??= last
    }
    return { ...last, ...failure, gcode: programs }
  }

  async beforeGenTaskId(previousTask: any, newTask: any): Promise<void> {
    const { ext } = this
    const isLater = ext.againProcess || (this.isScreenPrint && this.isDone)
    const source = isLater ? previousTask : ext.taskManager.tempTask
    for (const { id } of this.layers) {
      const name = fileOf(id, 'gcode.txt')
      await ext.util.copyFileIfExists(`${source.gcodeRootPath}/${name}`, `${newTask.gcodeRootPath}/${name}`)
    }
  }

  updateLayerOrderData(state: string, timeUse: number): void {
    if (!this.isScreenPrint || state !== PROCESSING_EVENT.FINISH_PROCESS) return
    this.ext.extInfo = {
      layerOrder: this.layers.map((layer, i) => (i === this.current ? { ...layer, isDone: true, timeUse } : layer)),
    }
  }

  /** Seconds of all layers together; -1 when none could be estimated. */
  async estimateProcessingTime({ id, workingType, useNewMotionVersion }: any): Promise<number> {
    const { ext } = this
    const replies = await Promise.all(
      this.layerOrder.map(([element]) =>
        ext.deviceContext.qcm.qcmHandle('GCodeTimeEstimateSync', {
          paths: [
            {
              attributeName: 'gcodePath',
              isAbsolutePath: false,
              value: `${ext.deviceContext.appDataPath}/task/${fileOf(element.id, 'gcode.txt')}`,
            },
          ],
          settingType: id,
          motionVersion: useNewMotionVersion ? 1 : 0,
          ...(typeof workingType === 'number' && { WorkingType: workingType }),
        }),
      ),
    )
    const times = replies.map(({ time }) => (typeof time === 'number' ? time : -1))
    const timeOf = new Map(this.layerOrder.map(([element], i) => [element.id, times[i]]))
    ext.extInfo = { layerOrder: this.layers.map((layer) => ({ ...layer, time: timeOf.get(layer.id) })) }
    const totalTime = times.reduce((sum, time) => sum + time, 0)
    ext.taskDeviceInfo = { totalTime }
    return replies.some(({ code }) => code === 0) ? totalTime : -1
  }

  retrieveOriginalGcode(): string | string[] {
    const { task } = this
    return this.isScreenPrint
      ? this.layers.map(({ id }) => `${task.gcodeRootPath}/${fileOf(id, 'gcode.txt')}`)
      : task.gcodePath
  }

  getGcodePath(snCode: string): string {
    const task = this.ext.taskManager.getTask(snCode)
    return this.isScreenPrint ? `${task.gcodeRoot}/${fileOf(this.layers[this.current].id, 'gcode.txt')}` : task.gcode
  }

  getTaskRootGcodePath(): string {
    const { task, ext } = this
    if (!this.isScreenPrint) return ext.taskManager.tempTask.gcode
    const folder = ext.againProcess || this.isDone ? task.gcodeRoot : task.gcodeTaskPath
    return `${folder}/${fileOf(this.layers[this.current].id, 'gcode.txt')}`
  }

  resetLayerOrder(): void {
    if (!this.isScreenPrint) return
    this.ext.extInfo = {
      currentProcessLayer: 0,
      layerOrder: this.layers.map(({ id, layer_id, layerTag, time }) => ({ id, layer_id, layerTag, time })),
    }
  }
}
