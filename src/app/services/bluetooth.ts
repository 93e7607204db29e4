import type { BridgeEvent } from '../bridge/broker'
import { DFService } from '../bridge/service'

/** The link to accessories. */
export class BluetoothService extends DFService {
  private onProgress: ((progress: number) => void) | undefined
  private onStatus: ((connected: boolean) => void) | undefined

  constructor() {
    super('qbluetooth')
  }

  override processEvent({ eventName, data }: BridgeEvent): void {
    if (eventName === 'uploadFirmware') this.onProgress?.(data)
    else if (eventName === 'listenConnectStatus') this.onStatus?.(data)
  }

  startConnect = (timeout: number, deviceID: number, type?: unknown, subType?: unknown) =>
    this.request<boolean>('startConnect', [deviceID, type, subType], timeout)
  reconnect = (timeout: number, deviceID: number, type?: unknown, subType?: unknown) =>
    this.request<boolean>('reconnect', [deviceID, type, subType], timeout)
  sendCmdData = (bytes: Iterable<number>, timeout?: number) =>
    this.request<number[]>('sendCmdData', [Array.from(bytes)], timeout)
  isBootloader = (x: unknown, timeout?: number) => this.request<boolean>('isBootloader', [x], timeout)
  disconnect = (timeout?: number) => this.request('disconnect', [], timeout)
  /** -1 refused, 1 stop without a word, any other number granted. */
  isGrantedBluetoothPermission = () => this.request<number>('isGrantedBluetoothPermission', [])
  grantBluetoothPermission = () => this.request<boolean>('grantBluetoothPermission', [])
  isOpenBluetooth = () => this.request<boolean>('isOpenBluetooth', [])
  openBluetoothSettingsPage = () => this.tell('openBluetoothSettingsPage', [])
  cancelScan = (x?: unknown) => this.request('cancelScan', [x])

  listenConnectStatus = (callback: (connected: boolean) => void): void => {
    this.onStatus = callback
    this.tell('listenConnectStatus')
  }

  /** Progress is a percentage, negative when it failed. */
  uploadFirmware = async (
    firmware: Iterable<number>,
    deviceID: number,
    type: unknown,
    subType: unknown,
    timeout?: number,
    onProgress?: (progress: number) => void,
  ): Promise<unknown> => {
    this.onProgress = onProgress
    const params = [Array.from(firmware), deviceID, type, subType]
    const reply = await this.request('uploadFirmware', params, timeout)
    if (!reply) throw new Error('upload error')
    return reply
  }
}
