/*
 * Lists the networks that machines open, joins the one picked and then hands the machine's fixed
 * address to the screen, which goes on connecting. A pick first settles whether the user agrees to
 * another model, then joins with a stored password or sends the screen to ask for one; a typed
 * password comes back through an event of its own and is stored once it has worked. The pick and
 * the consent are kept in fields, because a retry and the later step by address both need them.
 * Both ways of joining share one cancellable join.
 */
import { sleep } from '@/common/timing'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { NativeApi } from '@/app/services/native-api'
import { BaseViewModel } from '@/app/view-model'
import {
  CancelConnectHotspotEvent,
  CheckHotspotPermissionEvent,
  ConnectDeviceSuccessEvent,
  ConnectHotspotEvent,
  GetHotspotListEvent,
  GetHotspotNameByConfigNetEvent,
  GetHotspotNameEvent,
  ReconnectHotspotEvent,
  SelectHotspotEvent,
  type HotspotInfo,
} from '../../connect-events'
import { connectKind } from '../../connect-kind'
import { messageOf } from '../../device-connections'
import {
  HOTSPOT_DEVICE_IP,
  HOTSPOT_SSID_PATTERN,
  HOTSPOT_SSID_V2_PATTERN,
  countHotspotConnection,
  hotspotPasswords,
  modelOfWord,
} from '../../hotspot'
import { isCancellation } from './use-machine'
import { PermissionQuestions } from './permission-questions'

interface HotspotListState {
  hotspotList: HotspotInfo[]
  /** The network that the phone has joined. */
  hotspotName: string
  connectLoadingVisible: boolean
  isLoadingHotspotList: boolean
  isConnectHotspotLoading: boolean
}

interface HotspotListEffect {
  /** The screen goes on with the machine's address. */
  connectDeviceByIp: { ip: string; asksFirst: boolean }
  connectSuccess: object
  connectFail: object
  routeToSetPassword: HotspotInfo
  ConnectHotspotFail: object
}

/**
 * The result of `connectWifi` that counts as joined; any other number is a failure.
 */
const JOINED = -1
/** The phone needs a moment until the new network carries anything. */
const SETTLING_TIME = 500

/** Shows the networks of the machines around and joins the one that the user picks, on phones that allow it. */
export class WifiDirectAndroidViewModel extends BaseViewModel<HotspotListState, HotspotListEffect> {
  private readonly questions = new PermissionQuestions()
  /**
   * True until a check has said otherwise, so a list asked for before the first check is still
   * read.
   */
  private havePermission = true
  private cancelJoin: ((reason: Error) => void) | undefined
  /**
   * Held from the tap until the join has ended, the question included, so that a second tap cannot
   * replace `picked` in between.
   */
  private isPicking = false
  private picked: HotspotInfo | undefined
  /** Whether the user has agreed to another model. Its network may not tell it from the current one. */
  private hasAgreed = false

  protected createState(): HotspotListState {
    return {
      hotspotList: [],
      hotspotName: '',
      connectLoadingVisible: false,
      isLoadingHotspotList: false,
      isConnectHotspotLoading: false,
    }
  }

  protected setEventHandler(): void {
    this.registerEventHandler(CheckHotspotPermissionEvent, this.checkPermission)
    // Here networks of unsupported models are left out; the event below keeps them.
    this.registerEventHandler(GetHotspotListEvent, () => this.getHotspotList(true))
    this.registerEventHandler(GetHotspotNameByConfigNetEvent, () => this.getHotspotList(false))
    this.registerEventHandler(GetHotspotNameEvent, this.getHotspotName)
    this.registerEventHandler(SelectHotspotEvent, this.connectDevice)
    this.registerEventHandler(ConnectHotspotEvent, this.connectHotspot)
    this.registerEventHandler(ReconnectHotspotEvent, () => this.picked && this.joinPicked())
    this.registerEventHandler(CancelConnectHotspotEvent, () => this.cancelJoin?.(new Error('cancel connect')))
    this.registerEventHandler(ConnectDeviceSuccessEvent, countHotspotConnection)
  }

  private async checkPermission(): Promise<void> {
    const { permission } = DeApi
    // Location services, then the permission, then Wi-Fi: the first one missing decides the
    // question.
    const isGranted = await this.questions.check(async () => {
      if (!(await permission.isLocationOpen())) return 'locationOff'
      if (!(await permission.isGrantedLocationPermission()))
        return (await permission.grantLocationPermission()) ? 'requested' : 'locationRefused'
      return (await NativeApi.isWifiTurnOn()) ? undefined : 'wifiOff'
    })
    // Undefined means that the check was left out, and the last answer stands. A permission
    // granted just now comes back as false, because 'requested' counts as missing; only the next
    // complete check turns this to true.
    if (isGranted !== undefined) this.havePermission = isGranted
  }

  private async getHotspotList(onlySupported: boolean): Promise<void> {
    this.updateState({ isLoadingHotspotList: true })
    try {
      // Without permission the list becomes empty. If reading or parsing fails, the list shown
      // before stays.
      const networks: Omit<HotspotInfo, 'extId'>[] = this.havePermission
        ? JSON.parse(await DeApi.wifi.getWifiList())
        : []
      const supported = services.deviceManager.getSupportedExtIds()
      const hotspotList = networks
        .filter(({ ssid }) => HOTSPOT_SSID_PATTERN.test(ssid))
        .map(({ ssid, hasPassword, level }) => {
          // The whole match is skipped and the first group taken. A network that passes the first
          // pattern but not this one stays in play with no `name`.
          const [, name] = HOTSPOT_SSID_V2_PATTERN.exec(ssid) ?? []
          return { name, ssid, hasPassword, level, extId: modelOfWord(name) }
        })
        .filter(({ extId }) => !onlySupported || supported.includes(extId))
      this.updateState({ hotspotList })
    } catch (error) {
      appLogger.warn('no list of networks', error)
    } finally {
      this.updateState({ isLoadingHotspotList: false })
    }
  }

  private async getHotspotName(): Promise<string> {
    // Only looks whether the permission is there and never asks for it; without it the name is
    // empty, which equals no listed network.
    const isGranted = await DeApi.permission.isGrantedLocationPermission()
    const hotspotName = (isGranted && (await DeApi.wifi.getWifiName())) || ''
    this.updateState({ hotspotName })
    return hotspotName
  }

  private async connectDevice({ hotspotInfo }: SelectHotspotEvent): Promise<void> {
    if (this.isPicking) return
    this.isPicking = true
    this.picked = { ...hotspotInfo }
    try {
      const isOtherModel = !isSameModel(services.deviceManager.extId, hotspotInfo.extId)
      // On the machine's network with a connection running, there is no switch to agree to. The
      // name is read only when something is connected.
      const isJoined = services.deviceManager.connected && (await this.getHotspotName()) === hotspotInfo.ssid
      // Consent belongs to one pick; that of an earlier one must not silence the question for this
      // one.
      this.hasAgreed = false
      if (isOtherModel && !isJoined) {
        if (!(await services.deviceManager.confirmSwitch('extId'))) return
        this.hasAgreed = true
      }
      // Awaited, so that `isPicking` is not released while the join still runs.
      await this.joinPicked()
    } finally {
      this.isPicking = false
    }
  }

  /** Joins with the password that is known, or has the screen ask for one. */
  private async joinPicked(): Promise<void> {
    // Set by both callers: a pick stores it first, and a retry runs only if it is there.
    const { ssid, hasPassword } = this.picked!
    try {
      const joined = await this.getHotspotName()
      // Already there and connected: joining again would gain nothing.
      if (HOTSPOT_SSID_V2_PATTERN.test(joined) && joined === ssid && services.deviceManager.connected)
        return this.sendEffect({ connectSuccess: {} })
      const password = hasPassword ? (await hotspotPasswords.read())[ssid] : ''
      // Comes before the loading sign, since the screen for the password takes over from here.
      if (hasPassword && !password) return this.sendEffect({ routeToSetPassword: { ...this.picked! } })
      this.updateState({ connectLoadingVisible: true })
      if (await this.join(ssid, password)) {
        await sleep(SETTLING_TIME)
        this.goOn()
      } else if (hasPassword) {
        // An empty password counts as none, so the next try asks for a new one instead of failing
        // with the same one again.
        await hotspotPasswords.save(ssid, '')
        this.sendEffect({ routeToSetPassword: { ...this.picked! } })
      } else this.sendEffect({ connectFail: {} })
    } catch (error) {
      appLogger.warn('network not joined', ssid, messageOf(error))
      // The user who gave up knows it already; only other errors are reported.
      if (!isCancellation(error)) this.sendEffect({ connectFail: {} })
    } finally {
      this.updateState({ connectLoadingVisible: false })
    }
  }

  /** Joins with a password that the user has typed. */
  private async connectHotspot({ ssid, password }: ConnectHotspotEvent): Promise<void> {
    this.updateState({ isConnectHotspotLoading: true })
    try {
      if (await this.join(ssid, password)) {
        // Stored only after the network has accepted it, so a mistyped password is not kept.
        await hotspotPasswords.save(ssid, password)
        this.goOn()
      } else this.sendEffect({ ConnectHotspotFail: {} })
    } catch (error) {
      if (!isCancellation(error)) this.sendEffect({ ConnectHotspotFail: {} })
    } finally {
      this.updateState({ isConnectHotspotLoading: false })
    }
  }

  private goOn(): void {
    // Set before the effect, so that it already holds when the screen starts to connect.
    connectKind.type = 'hotspot'
    // Someone who agreed at the pick gets `asksFirst` false and is not asked twice. Without that
    // question, the step by address can still ask once it knows the model.
    this.sendEffect({ connectDeviceByIp: { ip: HOTSPOT_DEVICE_IP, asksFirst: !this.hasAgreed } })
  }

  /** Fails only when the user gives up. */
  private async join(ssid: string, password: string): Promise<boolean> {
    // Never resolves, only rejects, so it can win the race only by a cancellation.
    const cancelled = new Promise<never>((_, reject) => {
      this.cancelJoin = reject
    })
    // An error of the phone becomes 0, which is not `JOINED`, so callers see false and not an
    // exception. The phone's attempt itself goes on after a cancellation.
    const joining = DeApi.wifi.connectWifi(ssid, password).catch(() => 0)
    return (await Promise.race([joining, cancelled])) === JOINED
  }
}

/** Models of one name open networks that look the same. */
function isSameModel(current: string | undefined, next: string): boolean {
  const { extManager } = services
  // With no current model there is nothing to switch from, so it counts as the same. Two different
  // ids also do if their tag names are equal.
  return !current || current === next || extManager.getTagNameById(current) === extManager.getTagNameById(next)
}
