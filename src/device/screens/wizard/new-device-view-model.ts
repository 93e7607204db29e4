import { raceWithTimeout } from '@/common/timing'
import { request } from '@/app/http/api-request'
import { appLogger } from '@/app/log/app-logger'
import { DeApi } from '@/app/services/de-api'
import { BaseViewModel } from '@/app/view-model'
import { tellNetwork } from '@/extension-framework'
import { HOTSPOT_SSID_PATTERN, isHotspotOf } from '../../hotspot'
import type { DeviceConfigCard } from '../../types'
import type { WifiDirectAndroidViewModel } from '../connect/wifi-direct-android-view-model'
import { homePasswords } from './home-passwords'
import { joinHotspot } from './join-hotspot'
import { stepAfter, type Move, type Step } from './steps'

export class TakeStepEvent {
  static readonly eventName = 'TakeStepEvent'
  constructor(readonly move: Move) {}
}
export class SelectModelEvent {
  static readonly eventName = 'SelectModelEvent'
  constructor(readonly card: DeviceConfigCard) {}
}
export class GetPhoneWifiNameEvent {
  static readonly eventName = 'GetPhoneWifiNameEvent'
}
/** The phone looks for the machine's network and joins it, if it can. */
export class TryConnectEvent {
  static readonly eventName = 'TryConnectEvent'
  constructor(readonly hotspots: WifiDirectAndroidViewModel) {}
}
/** Tells the machine the home network; answers whether it will join. */
export class ConfigDeviceWifiEvent {
  static readonly eventName = 'ConfigDeviceWifiEvent'
}

const TRY_TIME = 30_000

const INITIAL = {
  step: 'model' as Step | 'left',
  card: {} as DeviceConfigCard,
  /** The network that the phone is in. */
  phoneWifi: '',
  /** The home's, which the machine is to join. */
  wifiName: '',
  wifiPwd: '',
  /** The user has made the machine ready. */
  isPrepared: false,
  isTrying: false,
}

/** Leads a new machine onto the home network. */
export class NewDeviceViewModel extends BaseViewModel<typeof INITIAL> {
  private attempt: AbortController | undefined

  protected createState(): typeof INITIAL {
    return { ...INITIAL }
  }

  protected setEventHandler(): void {
    this.registerEventHandler(TakeStepEvent, ({ move }) => this.take(move))
    this.registerEventHandler(SelectModelEvent, ({ card }) => {
      this.updateState({ card })
      this.take('next')
    })
    this.registerEventHandler(GetPhoneWifiNameEvent, this.readPhoneWifi)
    this.registerEventHandler(TryConnectEvent, this.tryConnect)
    this.registerEventHandler(ConfigDeviceWifiEvent, this.configWifi)
  }

  override onDestroy(): void {
    this.attempt?.abort()
    super.onDestroy()
  }

  private take(move: Move): void {
    const { step } = this._uiState
    if (step === 'left') return
    this.attempt?.abort()
    const next = stepAfter(step, move)
    this.updateState({ step: next, isTrying: false })
    if (next === 'home') this.updateState({ isPrepared: false })
  }

  private async readPhoneWifi(): Promise<void> {
    const phoneWifi = (await DeApi.wifi.getWifiName()) || ''
    this.updateState({ phoneWifi })
    const { step, wifiName } = this._uiState
    // On its way to the machine the phone leaves the home network, and passes through others, or none.
    if (step !== 'home' || phoneWifi === wifiName) return
    // After a failed attempt the phone may still be in the machine's network, which is not the one to join.
    if (HOTSPOT_SSID_PATTERN.test(phoneWifi)) return
    this.updateState({ wifiName: phoneWifi, wifiPwd: '' })
    const wifiPwd = await homePasswords.read(phoneWifi)
    // Meanwhile the user may have begun to type, or changed the network.
    if (phoneWifi === this._uiState.wifiName && !this._uiState.wifiPwd) this.updateState({ wifiPwd })
  }

  private async tryConnect({ hotspots }: TryConnectEvent): Promise<void> {
    const attempt = new AbortController()
    this.attempt = attempt
    this.updateState({ isTrying: true })
    let isJoined = false
    try {
      isJoined = await raceWithTimeout(joinHotspot(hotspots, this._uiState.card, attempt.signal), TRY_TIME)
    } catch (error) {
      appLogger.info('the hotspot was not joined', String(error))
    }
    // A user who went back meanwhile is no longer led on.
    if (!attempt.signal.aborted) this.take(isJoined ? 'joined' : 'next')
  }

  private async configWifi(): Promise<boolean> {
    const { card, wifiName, wifiPwd } = this._uiState
    try {
      // In the network of another model, or at home, the password must go to nobody.
      if (!card.traits || !isHotspotOf(card, (await DeApi.wifi.getWifiName()) || '')) return false
      return await tellNetwork({ request, log: appLogger }, card.traits.wifiSetup, wifiName, wifiPwd)
    } catch (error) {
      appLogger.warn('the network was not sent', String(error))
      return false
    }
  }
}
