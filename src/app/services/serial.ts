import type { BridgeEvent } from '../bridge/broker'
import { DFService } from '../bridge/service'
import { fileHelper } from '../files/file-helper'
import type { Progress } from '../files/long-jobs'
import { SerialPort, type SerialRequest } from './serial-port'

export interface SerialPortInfo {
  path: string
  vendorId?: string
  productId?: string
  serialNumber?: string
}

interface Transferred {
  loaded: number
  total: number
}

interface FirmwareUpload {
  firmwarePath: string
  /** The port's path, under either name. */
  port?: string
  connectIdentity?: string
  totalSize?: number
  onUploadProgress?: (event: Transferred) => void
  [option: string]: unknown
}

interface FirmwareDownload {
  url: string
  totalSize?: number
  onDownloadProgress?: (event: Transferred) => void
}

const asBytes = (report: ((event: Transferred) => void) | undefined, total = 1): Progress | undefined =>
  report && ((share) => report({ loaded: share * total, total }))

/** Machines on a cable. */
export class SerialService extends DFService {
  private readonly ports = new Map<string, SerialPort>()
  /** Firmware on its way, by the port or the address that it goes to or comes from. */
  private readonly transfers = new Map<string, Progress | undefined>()

  constructor() {
    super('qserial')
  }

  override processEvent({ eventName, data }: BridgeEvent): void {
    if (eventName === 'hostLost') return this.closeAll()
    if (eventName === 'updateFirmware' || eventName === 'downloadFirmware')
      return this.transfers.get(data.path ?? data.url)?.(data.progress)
    const port = this.ports.get(data.path)
    if (eventName === 'close') this.ports.delete(data.path)
    port?.take(eventName, data)
  }

  list = async (filter: (port: SerialPortInfo) => boolean = () => true): Promise<SerialPortInfo[]> =>
    (await this.call<SerialPortInfo[]>('list')).filter(filter)

  open = async ({ path, baudRate }: { path: string; baudRate: number }): Promise<SerialPort> => {
    if (this.ports.has(path)) throw new Error(`The serial port ${path} is in use`)
    const port = new SerialPort(path, this.call, async (program) => {
      const { filePath } = await fileHelper.saveFileWithFetch('temporary', '/serial/', program)
      return filePath
    })
    // The port is known before it is open: the machine may speak at once.
    this.ports.set(path, port)
    try {
      // A page that was loaded anew finds its machine still connected.
      if (!(await this.call('hasOpen', path))) await this.call('open', { path, baudRate })
      return port
    } catch (error) {
      this.ports.delete(path)
      throw error
    }
  }

  updateFirmware = (options: FirmwareUpload): Promise<boolean> => {
    const path = options.port ?? options.connectIdentity ?? ''
    const progress = asBytes(options.onUploadProgress, options.totalSize)
    return this.transfer(path, progress, 'updateFirmware', path, options.firmwarePath)
  }

  /** Answers the path of the file. */
  downloadFirmware = ({ url, totalSize, onDownloadProgress }: FirmwareDownload): Promise<string> =>
    this.transfer(url, asBytes(onDownloadProgress, totalSize), 'downloadFirmware', url)

  private closeAll(): void {
    const ports = [...this.ports.values()]
    this.ports.clear()
    for (const port of ports) port.take('close', {})
  }

  private call: SerialRequest = (method, ...params) => this.request(method, params)

  private async transfer<T>(key: string, progress: Progress | undefined, ...request: [string, ...unknown[]]) {
    this.transfers.set(key, progress)
    try {
      return await this.call<T>(...request)
    } finally {
      this.transfers.delete(key)
    }
  }
}
