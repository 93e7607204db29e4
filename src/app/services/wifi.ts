import { DFService } from '../bridge/service'
import { SHORT } from './time-limits'

export class WifiService extends DFService {
  constructor() {
    super('qwifi')
  }

  isWifiOpen = () => this.request<boolean>('isWifiOpen', [], SHORT)
  isWifiTurnOn = () => this.request<boolean>('isWifiTurnOn', [], SHORT)
  /** The name of the phone's network; empty when it has joined none. */
  getWifiName = () => this.request<string>('getWifiName', [], SHORT)
  openWifiPage = () => this.request('openWifiPage', [], SHORT)
  checkInternetConnectReachable = () => this.request<boolean>('checkInternetConnectReachable', [], SHORT)
  /** -1 when it joined. */
  connectWifi = (ssid: string, password: string) => this.request<number>('connectWifi', [ssid, password], 30_000)
  /** JSON text. The host wants an empty text here, not a list. */
  getWifiList = () => this.request<string>('getWifiList', '', 10_000)
}
