import { apiParserNext } from '@/app/http/api-parser'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { BaseViewModel } from '@/app/view-model'
import { HOTSPOT_DEVICE_IP } from '../../hotspot'

export class GetHotspotInfoEvent {
  static readonly eventName = 'GetHotspotInfoEvent'
}
export class GetWifiInfoEvent {
  static readonly eventName = 'GetWifiInfoEvent'
}

/** How a machine is on the network. */
export const MODE_DEVICE_CONNECT = { DEFAULT: 0, STA: 1, AP: 2 } as const
const { DEFAULT, STA, AP } = MODE_DEVICE_CONNECT

const READ_NETWORK = { name: 'getHostpotInfo', url: '/net/wifi_mode', type: 'post' }

const INITIAL = {
  /** As last reported. */
  cur_mode: DEFAULT as number,
  hotspotName: '',
  hotspotPassword: '',
  wifiName: '',
  wifiPassword: '',
}

/** What the connected machine says of its own hotspot and of the network that it has joined. */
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
  }

  /** Name and password of one of the two networks; empty when the machine does not tell. */
  private async read(mode: number): Promise<[string, string]> {
    try {
      const address = services.extCenter.info?.ip || HOTSPOT_DEVICE_IP
      const {
        cur_mode,
        username = '',
        passwd = '',
      } = await apiParserNext([READ_NETWORK], address).getHostpotInfo({
        data: { mode },
      })
      if (cur_mode) this.updateState({ cur_mode })
      return [username, passwd]
    } catch (error) {
      appLogger.warn('network of the machine', (error as Error)?.message)
      return ['', '']
    }
  }
}
