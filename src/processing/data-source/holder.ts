import { shallowRef } from 'vue'
import { findService } from '@/app/services'
import type { DeviceExt } from '@/extension-framework'
import { DataSource } from './data-source'
import { DATA_SOURCE_EVENTS, type DataSourceProviders } from './types'

export function providersOf(ext: DeviceExt): DataSourceProviders {
  const { elementDataValues } = ext
  return {
    deviceDataValues: ext.deviceDataValues,
    elementDataValues: typeof elementDataValues === 'function' ? elementDataValues.bind(ext) : elementDataValues,
    getSpeedScope: ext.getSpeedScope?.bind(ext),
    getProcessingTypes: ext.getProcessingTypes.bind(ext) as DataSourceProviders['getProcessingTypes'],
  } as DataSourceProviders
}

/** The one source of processing data; it outlives every change of machine. */
class DataSourceHolder {
  private readonly current = shallowRef<DataSource>()
  private readonly forwarding = new WeakSet<DeviceExt>()

  get dataSource(): DataSource | undefined {
    return this.current.value
  }

  init(ext: DeviceExt, canvasManager?: unknown): void {
    this.clear()
    const dataSource = new DataSource(providersOf(ext))
    dataSource.canvasManager = canvasManager
    this.current.value = dataSource
    this.bind(ext, dataSource)
    findService('canvasStore')?.clearCanvasSelected()
  }

  /** Another machine: its defaults hold from now on. */
  update(ext: DeviceExt): void {
    const { dataSource } = this
    if (!dataSource) return
    dataSource.bind(providersOf(ext))
    this.bind(ext, dataSource)
  }

  private bind(ext: DeviceExt, dataSource: DataSource): void {
    ext.dataSource = dataSource as never
    if (this.forwarding.has(ext)) return
    this.forwarding.add(ext)
    const { SET_CURVE_PREVIEW_DISABLED } = DATA_SOURCE_EVENTS
    ext.on(SET_CURVE_PREVIEW_DISABLED, (isDisabled) => this.dataSource?.emit(SET_CURVE_PREVIEW_DISABLED, isDisabled))
  }

  clear(): void {
    this.dataSource?.emit(DATA_SOURCE_EVENTS.RESET)
    this.dataSource?.dispose()
    this.current.value = undefined
  }
}

export const DataSourceManage = new DataSourceHolder()
