import { shallowRef } from 'vue'
import { services } from '@/app/services'
import { elementsOf, speedsOf, typesOf, type Machine } from '@/extension-framework'
import { DataSource } from './data-source'
import { tellReplacedTypes } from './replaced-types'
import {
  DATA_SOURCE_EVENTS,
  type DisplayProcessData,
  type DataSourceProviders,
  type ProcessingTypeOption,
} from './types'

export const providersOf = (machine: Machine): DataSourceProviders => ({
  deviceDataValues: machine.model.forms,
  elementDataValues: () => elementsOf(machine),
  getSpeedScope: (form, element) => speedsOf(machine, form, element),
  getProcessingTypes: (filter) => typesOf(machine, filter) as object[] as ProcessingTypeOption[],
})

/** The one source of processing data; it outlives every change of machine. */
class DataSourceHolder {
  private readonly current = shallowRef<DataSource>()

  get dataSource(): DataSource | undefined {
    return this.current.value
  }

  init(machine: Machine): void {
    this.clear()
    const dataSource = new DataSource(providersOf(machine))
    const { canvasStore } = services
    dataSource.shown = canvasStore.shownPages
    dataSource.on(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA, () => services.dataSourceStore.takeOutsideChange())
    dataSource.on(DATA_SOURCE_EVENTS.TYPES_REPLACED, (elements: DisplayProcessData[]) => {
      const { machine } = services.deviceManager
      if (machine) tellReplacedTypes(machine, elements)
    })
    this.current.value = dataSource
    canvasStore.pages.canvas?.selection.clear()
  }

  /** Another machine: its defaults hold from now on. */
  update(machine: Machine): void {
    this.dataSource?.bind(providersOf(machine))
  }

  clear(): void {
    this.dataSource?.emit(DATA_SOURCE_EVENTS.RESET)
    this.dataSource?.dispose()
    this.current.value = undefined
  }
}

export const DataSourceManage = new DataSourceHolder()
