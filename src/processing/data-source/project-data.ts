import { ProcessingParamList } from '../materials/presets'
import { services } from '@/app/services'
import { speedsOf } from '@/extension-framework/machine/offers'
import { DataSourceManage } from './holder'
import type { AddedDisplays } from './data-source'
import { labelTypeOf, paramTestRecord, type TestGrid } from './param-test-values'
import { useDataSource } from './use-data-source'

/** Processing data of the open project, for the canvas and for extensions. */
export class ProjectDataStore extends ProcessingParamList {
  get currentMode(): string | undefined {
    return useDataSource().pageValues.mode
  }

  setDisplays(added: AddedDisplays): void {
    DataSourceManage.dataSource?.setDisplays(added)
  }

  removeCanvas(id: string): void {
    DataSourceManage.dataSource?.removeCanvas(id)
  }

  /** The copies of a parameter test are on the page: each gets its own values. */
  updateParamTest(grid: TestGrid): void {
    const { dataSource } = DataSourceManage
    const machine = services.deviceManager.machine
    if (!dataSource || !machine) return
    const pageValues = dataSource.getDeviceFormValues()
    const elementValues = dataSource.getProcessDataValues()
    const { mode } = pageValues
    const { max: maxSpeed } = speedsOf(machine, pageValues, { processingType: labelTypeOf(mode) })
    dataSource.updateParamTest(paramTestRecord(grid, { mode, maxSpeed, pageValues, elementValues }))
  }
}
