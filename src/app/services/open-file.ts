import { DFService } from '../bridge/service'
import { parseLocationQuery } from './query'

/** Files and data handed over from outside, until somebody takes them. */
export class OpenFileService extends DFService {
  private openFile: ((path: string, isNewProject: boolean) => void) | undefined
  private openData: ((data: unknown) => void) | undefined
  private pendingFile = ''
  private pendingData: unknown

  constructor() {
    super('open_file')
  }

  setOpenFileHandle = (handler: (path: string, isNewProject: boolean) => void): void => {
    this.openFile = handler
  }

  callOpenFileHandler = ({ filePath, newProject }: { filePath: string; newProject?: boolean }): void => {
    if (!this.openFile) throw new Error('nobody opens files yet')
    this.openFile(filePath, newProject !== false)
  }

  setOpenDataHandle = (handler: (data: unknown) => void): void => {
    this.openData = handler
  }

  callOpenDataHandle = (data: unknown): void => {
    if (!this.openData) throw new Error('nobody opens data yet')
    this.openData(data)
  }

  getFile = () => this.pendingFile
  setFile = (path: string) => {
    this.pendingFile = path
  }
  getOpenData = () => this.pendingData
  setOpenDataFromOutside = (data: unknown) => {
    this.pendingData = data
  }

  /** The host may name a file in the page's address. */
  parseOpenFilePath = (): void => {
    const value = parseLocationQuery().param('fileUrl') ?? ''
    try {
      this.setFile(decodeURIComponent(value))
    } catch {
      this.setFile(value)
    }
  }
}
