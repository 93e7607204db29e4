/*
 * Connects a machine by its IPv4 address. An attempt passes the network permission, the check of
 * the address, a probe that asks who is there, a question if the model differs, and then
 * `useMachine`; its end reaches the screen as an effect. The address and the user's answers are
 * kept in fields, so that a reconnect can repeat a failed attempt without asking again what was
 * agreed. Success and cancellation clear the address, and with it the retry.
 */
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { NativeApi } from '@/app/services/native-api'
import { BaseViewModel } from '@/app/view-model'
import { CancelConnectByIpEvent, ConnectByIpEvent, ReconnectByIpEvent } from '../../connect-events'
import { messageOf } from '../../device-connections'
import type { DiscoveredDevice } from '../../types'
import { isCancellation, needsConsent, useMachine } from './use-machine'

interface IpState {
  connectLoadingVisible: boolean
  currentConnectedDevice: DiscoveredDevice | undefined
}

interface IpEffect {
  showGrantNetPermissionDialog: object
  connectSuccess: object
  connectFail: { failReason?: string }
  showToast: { msgKey: string }
}

const PART = '(\\d{1,2}|1\\d\\d|2[0-4]\\d|25[0-5])'
const ADDRESS = new RegExp(`^(${PART}\\.){3}${PART}$`)

/** Connects the machine at an address that the user typed, or at that of a machine's own network. */
export class IpViewModel extends BaseViewModel<IpState, IpEffect> {
  /**
   * Empty when there is nothing to try again.
   */
  private lastIp = ''
  private closesLast = false
  /** Whether the user has agreed to another model at the last address. */
  private hasAgreed = false
  /**
   * Rejects the race in `probe`. Once that race is settled, a call has no effect.
   */
  private cancelProbe: ((reason: Error) => void) | undefined

  protected createState(): IpState {
    return { connectLoadingVisible: false, currentConnectedDevice: undefined }
  }

  protected setEventHandler(): void {
    this.registerEventHandler(ConnectByIpEvent, this.connectDeviceByIp)
    this.registerEventHandler(CancelConnectByIpEvent, () => this.cancelProbe?.(new Error('cancel connect')))
    this.registerEventHandler(
      ReconnectByIpEvent,
      () =>
        this.lastIp &&
        this.connectDeviceByIp(new ConnectByIpEvent(this.lastIp, { closesLast: true, asksFirst: !this.hasAgreed })),
    )
  }

  private async connectDeviceByIp({ ip, options }: ConnectByIpEvent): Promise<void> {
    const { closesLast = false, asksFirst = true } = options
    if (!(await NativeApi.requestNetPermission())) {
      this.updateState({ connectLoadingVisible: false })
      return this.sendEffect({ showGrantNetPermissionDialog: {}, connectFail: {} })
    }
    // Must come before the fields below are written, or a second tap would change the address and
    // options of the attempt that is running.
    if (this._uiState.connectLoadingVisible) return
    if (!ADDRESS.test(ip)) {
      const msgKey = ip ? 'device.connect.ip_input_error_massage' : 'device.connect.enter_ip_address'
      return this.sendEffect({ showToast: { msgKey } })
    }
    // Kept before the probe, so that a retry has them even when nothing answers.
    this.closesLast = closesLast
    this.hasAgreed = !asksFirst
    this.lastIp = ip
    this.updateState({ connectLoadingVisible: true })
    try {
      const found = await this.probe(ip)
      const { deviceManager } = services
      // The machine is already the current one: success is reported without connecting again.
      if (deviceManager.connected && deviceManager.deviceInfo.snCode === found.snCode) return this.finish(found)
      if (asksFirst && needsConsent(found.product)) {
        // A question and the sign of a running connection would lie over each other.
        this.updateState({ connectLoadingVisible: false })
        if (!(await deviceManager.confirmSwitch('extId'))) return
        this.hasAgreed = true
        this.updateState({ connectLoadingVisible: true })
      }
      await this.connect(found)
      this.finish(found)
    } catch (error) {
      appLogger.warn('not connected', ip, error)
      // After a cancellation a reconnect finds no address and does nothing; after a failure the
      // address stays.
      if (isCancellation(error)) this.lastIp = ''
      else this.sendEffect({ connectFail: { failReason: messageOf(error) } })
    } finally {
      this.updateState({ connectLoadingVisible: false })
    }
  }

  private async probe(ip: string): Promise<DiscoveredDevice> {
    const cancelled = new Promise<never>((_, reject) => {
      this.cancelProbe = reject
    })
    // Cancelling ends the wait, not the request itself, whose late answer is ignored.
    const found = await Promise.race([services.deviceService.getInfoByIp(ip), cancelled])
    if (!found) throw new Error(`无效 IP====> ${ip}`)
    return found
  }

  private connect(found: DiscoveredDevice): Promise<void> {
    const { deviceManager } = services
    const there = deviceManager.getConnectDevice(found.ip ?? '')
    // An address may have passed to another machine. If the connection there belongs to serial
    // number A and the probe found B, it is not reused, and `useMachine` opens a new one.
    const connected = there?.info.snCode === found.snCode ? there : undefined
    return useMachine(found, connected, { closesLast: this.closesLast })
  }

  private finish(device: DiscoveredDevice): void {
    this.lastIp = ''
    this.updateState({ connectLoadingVisible: false, currentConnectedDevice: device })
    this.sendEffect({ connectSuccess: {} })
  }
}
