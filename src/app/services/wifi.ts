import { DFService } from '../bridge/service'
import { HOST_LIMIT_MS } from './time-limits'

export class WifiService extends DFService {
  constructor() {
    super('qwifi')
  }

  isWifiOpen = () => this.request<boolean>('isWifiOpen', [], HOST_LIMIT_MS)
  isWifiTurnOn = () => this.request<boolean>('isWifiTurnOn', [], HOST_LIMIT_MS)
  /** The name of the phone's network; empty when it has joined none. */
  getWifiName = () => this.request<string>('getWifiName', [], HOST_LIMIT_MS)
  openWifiPage = () => this.request('openWifiPage', [], HOST_LIMIT_MS)
  checkInternetConnectReachable = () => this.request<boolean>('checkInternetConnectReachable', [], HOST_LIMIT_MS)
  /** -1 when it joined. */
  connectWifi = (ssid: string, password: string) => this.request<number>('connectWifi', [ssid, password], 30_000)
  /** JSON text. The host wants an empty text here, not a list. */
  getWifiList = () => this.request<string>('getWifiList', '', 10_000)
}
