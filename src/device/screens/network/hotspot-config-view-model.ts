import { apiParserNext } from '@/app/http/api-parser'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { BaseViewModel } from '@/app/view-model'
import { HOTSPOT_DEVICE_IP, HOTSPOT_SSID_V2_PATTERN } from '../../hotspot'

export class GetHotspotInfoEvent {
  static readonly eventName = 'GetHotspotInfoEvent'
}
export class GetWifiInfoEvent {
  static readonly eventName = 'GetWifiInfoEvent'
}

export class SetWifiInfoEvent {
  static readonly eventName = 'SetWifiInfoEvent'
  constructor(
    readonly wifiName: string,
    readonly wifiPwd: string,
  ) {}
}
export class GetWifiListEvent {
  static readonly eventName = 'GetWifiListEvent'
}

/** How a machine is on the network. */
export const MODE_DEVICE_CONNECT = { DEFAULT: 0, STA: 1, AP: 2 } as const
const { DEFAULT, STA, AP } = MODE_DEVICE_CONNECT

const REQUESTS = [
  { name: 'getHostpotInfo', url: '/net/wifi_mode', type: 'post' },
  { name: 'setWifi', url: '/net/set_wifi', type: 'post' },
]

const INITIAL = {
  /** As last reported. */
  cur_mode: DEFAULT as number,
  hotspotName: '',
  hotspotPassword: '',
  wifiName: '',
  wifiPassword: '',
  /** Names of the networks that the machine sees. */
  wifiList: [] as string[],
}

/** The connected machine's own hotspot, and the network that it has joined or is to join. */
export class HotspotConfigViewModel extends BaseViewModel<typeof INITIAL> {
  protected createState(): typeof INITIAL {
    return { ...INITIAL }
  }

  protected setEventHandler(): void {
    this.registerEventHandler(GetHotspotInfoEvent, async () => {
      const [hotspotName, hotspotPassword] = await this.read(AP)
      this.updateState({ hotspotName, hotspotPassword })
    })
    this.registerEventHandler(GetWifiInfoEvent, async () => {
      const [wifiName, wifiPassword] = await this.read(STA)
      this.updateState({ wifiName, wifiPassword })
    })
    this.registerEventHandler(SetWifiInfoEvent, this.joinWifi)
    this.registerEventHandler(GetWifiListEvent, this.listNetworks)
  }

  private get requests() {
    return apiParserNext(REQUESTS, services.extCenter.info?.ip || HOTSPOT_DEVICE_IP)
  }

  /** Answers whether the machine will do it. */
  private async joinWifi({ wifiName, wifiPwd }: SetWifiInfoEvent): Promise<boolean> {
    try {
      const data = { mode: STA, username: wifiName, passwd: encodeURI(wifiPwd) }
      return (await this.requests.setWifi({ data }))?.result !== 'failed'
    } catch (error) {
      appLogger.warn('the machine was not told its network', (error as Error)?.message)
      return false
    }
  }

  private async listNetworks(): Promise<void> {
    try {
      const names: string[] = (await services.extCenter.ext?.apis?.listWifi?.()) ?? []
      this.updateState({ wifiList: names.filter((name) => !HOTSPOT_SSID_V2_PATTERN.test(name)) })
    } catch (error) {
      appLogger.warn('networks of the machine', (error as Error)?.message)
    }
  }

  /** Name and password of one of the two networks; empty when the machine does not tell. */
  private async read(mode: number): Promise<[string, string]> {
    try {
      const { cur_mode, username = '', passwd = '' } = await this.requests.getHostpotInfo({ data: { mode } })
      if (cur_mode) this.updateState({ cur_mode })
      return [username, passwd]
    } catch (error) {
      appLogger.warn('network of the machine', (error as Error)?.message)
      return ['', '']
    }
  }
}
