import { ProcessingParamList } from '../materials/presets'
import { DataSourceManage } from './holder'
import type { AddedDisplays } from './data-source'
import { useDataSource } from './use-data-source'

/** Processing data of the open project, for the canvas and for extensions. */
export class ProjectDataStore extends ProcessingParamList {
  get currentMode(): string | undefined {
    return useDataSource().deviceValues.mode
  }

  setDisplays(added: AddedDisplays): void {
    DataSourceManage.dataSource?.setDisplays(added)
  }

  removeCanvas(id: string): void {
    DataSourceManage.dataSource?.removeCanvas(id)
  }
}
