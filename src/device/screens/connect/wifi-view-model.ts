/*
 * Searches the local network for machines and connects the one picked. A search passes the network
 * permission, the state of Wi-Fi and a check of the connection, and then fills the list as the
 * device manager reports what it found. A pick asks for consent if the model differs and goes to
 * the step that a retry also uses, which hands over to `useMachine`. The list of connected
 * addresses mirrors the manager's, so that the step can tell at once that a machine is already
 * connected.
 */
import { toRaw, watch } from 'vue'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { NativeApi } from '@/app/services/native-api'
import { BaseViewModel } from '@/app/view-model'
import {
  CheckIsWifiOpenEvent,
  ConnectWifiDeviceEvent,
  FindDeviceByWifiEvent,
  OpenSystemPermissionPageEvent,
  OpenWifiPageEvent,
  ReconnectWifiDeviceEvent,
  StopFindDeviceByWifiEvent,
} from '../../connect-events'
import { connectKind } from '../../connect-kind'
import { HOTSPOT_DEVICE_IP } from '../../hotspot'
import type { DiscoveredDevice } from '../../types'
import { isCancellation, needsConsent, useMachine } from './use-machine'

interface WifiState {
  wifiDeviceList: DiscoveredDevice[]
  wifiDevicesLoading: boolean
  connectLoadingVisible: boolean
  /** Whether Wi-Fi is on; missing until the phone has answered. */
  isWifiOpen?: boolean
  isConnectPermission: boolean
  /**
   * Follows the manager's list through `initWatch`.
   */
  connectIdentityList: (string | undefined)[]
  currentConnectedDevice: DiscoveredDevice | undefined
}

interface WifiEffect {
  showGrantNetPermissionDialog: object
  connectSuccess: object
  connectFail: object
}

/** Searches the phone's network for machines, and connects the one that the user picks. */
export class WifiViewModel extends BaseViewModel<WifiState, WifiEffect> {
  /** The last attempt, for another try. */
  private picked: { device: DiscoveredDevice; closesLast: boolean } | undefined

  protected createState(): WifiState {
    // The connected addresses are read here because the watcher reports only later changes.
    return {
      wifiDeviceList: [],
      wifiDevicesLoading: false,
      connectLoadingVisible: false,
      isWifiOpen: undefined,
      isConnectPermission: true,
      connectIdentityList: services.deviceManager.connectIdentityList,
      currentConnectedDevice: undefined,
    }
  }

  protected setEventHandler(): void {
    this.registerEventHandler(FindDeviceByWifiEvent, this.findDeviceByWifi)
    this.registerEventHandler(StopFindDeviceByWifiEvent, this.stopFindDeviceByWifi)
    this.registerEventHandler(ConnectWifiDeviceEvent, this.connectDevice)
    this.registerEventHandler(ReconnectWifiDeviceEvent, this.reconnectDevice)
    this.registerEventHandler(CheckIsWifiOpenEvent, this.checkIsWifiOpen)
    this.registerEventHandler(OpenSystemPermissionPageEvent, () => DeApi.permission.openAppPermissionPage())
    this.registerEventHandler(OpenWifiPageEvent, () => {
      sensorsTrack('buttonClick', { elementId: 'setWifi' })
      return NativeApi.openWifiPage()
    })
  }

  protected override initWatch(): void {
    const { deviceManager } = services
    watch(
      () => deviceManager.connectIdentityList,
      (connectIdentityList) => this.updateState({ connectIdentityList }),
    )
  }

  override onDestroy(): void {
    // The search belongs to the manager and would outlive this view model if it were not stopped
    // here.
    this.stopFindDeviceByWifi()
    super.onDestroy()
  }

  private async checkIsWifiOpen(): Promise<void> {
    // A phone that doesn't answer has not said that its Wi-Fi is off: the search shows what there is.
    const isWifiOpen = await NativeApi.isWifiOpen().catch(() => true)
    // Must be awaited by a search, which reads the answer back from the state right afterwards.
    this.updateState({ isWifiOpen })
  }

  private async findDeviceByWifi(): Promise<void> {
    sensorsTrack('buttonClick', { elementId: 'refresh', pageName: 'connectDevice', type: 'wifi' })
    if (!(await NativeApi.requestNetPermission())) return this.sendEffect({ showGrantNetPermissionDialog: {} })
    // Tested after the permission, the last wait before the sign is set, so two quick taps cannot
    // both start a search.
    if (this._uiState.wifiDevicesLoading) return
    // Machines of the last search may be gone, so the list starts empty.
    this.updateState({ wifiDevicesLoading: true, wifiDeviceList: [] })
    const supported = services.deviceManager.getSupportedExtIds()
    try {
      await this.checkIsWifiOpen()
      // This return and the next one still pass through `finally`, which takes the loading sign
      // away; the state tells the screen why the list is empty.
      if (!this._uiState.isWifiOpen) return
      this.updateState({ isConnectPermission: await NativeApi.checkInternetConnectReachable() })
      if (!this._uiState.isConnectPermission) return
      // Each report replaces the list rather than adding to it. Of three machines found, one of an
      // unsupported model and one at the hotspot address, a single one is shown.
      await services.deviceManager.wifiList((found) =>
        this.updateState({
          // In its own network a machine is offered by another road.
          wifiDeviceList: found.filter(({ ip, product }) => ip !== HOTSPOT_DEVICE_IP && supported.includes(product)),
        }),
      )
    } finally {
      this.updateState({ wifiDevicesLoading: false })
    }
  }

  private stopFindDeviceByWifi(): void {
    services.deviceManager.stopWifiList()
    // Lowered here too, so that a new search is let in without waiting for the stopped one to
    // return.
    this.updateState({ wifiDevicesLoading: false })
  }

  private async connectDevice({ device, options }: ConnectWifiDeviceEvent): Promise<void> {
    // `toRaw` takes off Vue's proxy, so the plain object is what gets kept and passed on to the
    // connection.
    this.picked = { device: toRaw(device), closesLast: !!options.closesLast }
    if (needsConsent(device.product) && !(await services.deviceManager.confirmSwitch('extId'))) return
    await this.connectPicked()
  }

  private async reconnectDevice(): Promise<void> {
    // Goes past the question about the model; after a success nothing is kept, and this does
    // nothing.
    if (this.picked) await this.connectPicked()
  }

  private async connectPicked(): Promise<void> {
    if (!this.picked) return
    const { device, closesLast } = this.picked
    const { deviceManager } = services
    connectKind.type = 'wifi'
    // An address already connected is a success at once: no loading sign, and no call of
    // `useMachine`.
    if (deviceManager.connectIdentityList.includes(device.ip)) return this.sendEffect({ connectSuccess: {} })
    // One attempt at a time; a further tap meanwhile is dropped.
    if (this._uiState.connectLoadingVisible) return
    this.updateState({ connectLoadingVisible: true })
    try {
      // A connection known at this address is reused; otherwise `useMachine` opens one. With
      // `closesLast` it also closes the previous machine, unless that one may be at work.
      await useMachine(device, deviceManager.getConnectDevice(device.ip ?? ''), { closesLast })
      // Cleared only on success, so a failed or cancelled attempt can be repeated.
      this.picked = undefined
      // The state comes before the effect, so the screen finds the connected device in place when
      // it hears of the success.
      this.updateState({ connectLoadingVisible: false, currentConnectedDevice: device })
      this.sendEffect({ connectSuccess: {} })
    } catch (error) {
      appLogger.warn('not connected', device.ip, error)
      this.updateState({ connectLoadingVisible: false })
      // A cancellation only takes the loading sign away; the rest is reported as a failure.
      if (!isCancellation(error)) this.sendEffect({ connectFail: {} })
    }
  }
}
