import { get, set, unset } from 'es-toolkit/compat'

type Path = string | (string | number)[]

/** What a model remembers of each canvas and mode. */
export class CustomDataStore {
  private dataMap: Record<string, any> = {}

  getData = (path: Path): any => get(this.dataMap, path)
  setData = (path: Path, value: unknown): void => void set(this.dataMap, path, value)

  getModeData = (canvasId: string, mode: string): any => this.getData([canvasId, mode])
  setModeData = (canvasId: string, mode: string, value: unknown): void => this.setData([canvasId, mode], value)
  deleteModeData = (canvasId: string, mode: string): void => void unset(this.dataMap, [canvasId, mode])

  /** The canvas stays known, without anything on it. */
  deleteData(canvasId: string): void {
    this.dataMap[canvasId] = null
  }

  clear(): void {
    this.dataMap = {}
  }
}
