import { isAxiosError } from 'axios'
import { apiParserNext } from '@/app/http/api-parser'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { BaseViewModel } from '@/app/view-model'
import { HOTSPOT_DEVICE_IP, HOTSPOT_SSID_V2_PATTERN, hotspotPasswords } from '../../hotspot'

export class GetHotspotInfoEvent {
  static readonly eventName = 'GetHotspotInfoEvent'
}
export class GetWifiInfoEvent {
  static readonly eventName = 'GetWifiInfoEvent'
}

/** Gives the machine's hotspot another password. */
export class SetHotspotInfoEvent {
  static readonly eventName = 'SetHotspotInfoEvent'
  constructor(
    readonly wifiName: string,
    readonly wifiPwd: string,
  ) {}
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

/** Network mode of a machine. */
export const MODE_DEVICE_CONNECT = { DEFAULT: 0, STA: 1, AP: 2 } as const
const { DEFAULT, STA, AP } = MODE_DEVICE_CONNECT

const REQUESTS = [
  { name: 'getHotspotInfo', url: '/net/wifi_mode', type: 'post' },
  { name: 'setWifi', url: '/net/set_wifi', type: 'post' },
]

/** Answer of older firmware to calls that it does not know. */
const UNKNOWN_CALL = 'invalid request'

const toBase64 = (text: string) => btoa(String.fromCharCode(...new TextEncoder().encode(text)))

/** A text that is none stays as it came. */
function fromBase64(text = ''): string {
  try {
    const bytes = Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return text
  }
}

interface NetworkRecord {
  mode: number
  username: string
  passwd: string
}

const INITIAL = {
  /** The mode that the machine has last reported. */
  cur_mode: DEFAULT as number,
  hotspotName: '',
  hotspotPassword: '',
  wifiName: '',
  wifiPassword: '',
  /** Names of the networks that the machine sees. */
  wifiList: [] as string[],
  isWifiListLoading: false,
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
    this.registerEventHandler(SetHotspotInfoEvent, this.changePassword)
    this.registerEventHandler(SetWifiInfoEvent, this.joinWifi)
    this.registerEventHandler(GetWifiListEvent, this.listNetworks)
  }

  private get requests() {
    return apiParserNext(REQUESTS, services.deviceManager.deviceInfo?.ip || HOTSPOT_DEVICE_IP)
  }

  /** Models with calls of their own take no bodies. */
  private get ownCalls() {
    return services.deviceManager.machine?.driver?.networks
  }
  /** Says that the call is unknown where there is none, or the firmware is too old for it. */
  private async callOwn(way: 'read' | 'write', params: object) {
    try {
      return (await this.ownCalls?.[way]({ params })) ?? UNKNOWN_CALL
    } catch (error) {
      if (isAxiosError(error) && error.response?.status === 404) return UNKNOWN_CALL
      throw error
    }
  }
  private wrap(record: Record<string, unknown>): Record<string, unknown> {
    return this.ownCalls ? { params: record } : { data: record }
  }

  /** Answers whether the machine will do it. */
  private async write({ mode, username, passwd }: NetworkRecord): Promise<boolean> {
    try {
      const params = { mode, username: toBase64(username), passwd: toBase64(passwd) }
      let reply = await this.callOwn('write', params)
      if (reply === UNKNOWN_CALL)
        reply = await this.requests.setWifi(this.wrap({ mode, username, passwd: encodeURI(passwd) }))
      return reply?.result !== 'failed'
    } catch (error) {
      appLogger.warn('the machine was not told its network', (error as Error)?.message)
      return false
    }
  }

  private joinWifi({ wifiName, wifiPwd }: SetWifiInfoEvent): Promise<boolean> {
    return this.write({ mode: STA, username: wifiName, passwd: wifiPwd })
  }

  /** Answers the key of what became of it, and whether it was done. */
  private async changePassword({ wifiName, wifiPwd }: SetHotspotInfoEvent): Promise<{ isDone: boolean; msg: string }> {
    const [start] = HOTSPOT_SSID_V2_PATTERN.exec(wifiName) ?? []
    if (!start) return { isDone: false, msg: 'mobile.connect.try_update_firmware' }
    const isDone = await this.write({ mode: AP, username: wifiName.slice(start.length), passwd: wifiPwd })
    if (!isDone) return { isDone, msg: 'mobile.connect.modify_password_fail' }
    await hotspotPasswords
      .save(wifiName, wifiPwd)
      .catch((error) => appLogger.warn('the new password was not kept', (error as Error)?.message))
    return { isDone, msg: 'mobile.connect.modify_password_success' }
  }

  private async listNetworks(): Promise<void> {
    this.updateState({ isWifiListLoading: true })
    try {
      const names: string[] = (await services.deviceManager.machine?.driver?.listNetworks?.()) ?? []
      this.updateState({ wifiList: names.filter((name) => !HOTSPOT_SSID_V2_PATTERN.test(name)) })
    } catch (error) {
      appLogger.warn('networks of the machine', (error as Error)?.message)
    } finally {
      this.updateState({ isWifiListLoading: false })
    }
  }

  /** Name and password of one of the two networks; empty when the machine does not tell. */
  private async read(mode: number): Promise<[string, string]> {
    try {
      const coded = await this.callOwn('read', { mode })
      const isCoded = coded !== UNKNOWN_CALL
      const reply = isCoded ? coded : await this.requests.getHotspotInfo(this.wrap({ mode }))
      const { cur_mode, username = '', passwd = '' } = reply
      if (cur_mode) this.updateState({ cur_mode })
      return isCoded ? [fromBase64(username), fromBase64(passwd)] : [username, passwd]
    } catch (error) {
      appLogger.warn('network of the machine', (error as Error)?.message)
      return ['', '']
    }
  }
}
