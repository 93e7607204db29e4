import { reactive } from 'vue'
import { sleep } from '@/common/timing'
import { compareVersionPadded, parseVersion } from '@/common/versions'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { checkResourceVersion, type UpdateCheckResult } from '@/app/cloud/versions'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { ResourceUpdater } from '@/app/updates/resource-updater'
import { isInBootLoader, isOfModel, readSerialNumber, readVersion, type AccessoryModel } from './accessory-link'

const CONNECT_TIME = 12_000
const RECONNECT_TIME = 15_000
const UPLOAD_TIME = 300_000
/** The time between two questions, and until a fresh link answers. */
const PAUSE = 500
const RESTART = 1000
/** Times for which a new link is watched before it counts, and for which its success is shown (ms). */
const SETTLING = 2000
const SHOWING = 1000

/** The progress that the user sees after the download and after sending; the rest is the restart. */
const DOWNLOADED = 30
const SENT = 90
const NO_VERSION = '0.0.0.0'

export type Step = 'select' | 'connect' | 'upgrade'

/** Brings new firmware to an accessory over Bluetooth, without a machine. Knows no screen. */
export function createAccessoryUpgrade(mayUseBluetooth: () => Promise<boolean | undefined>) {
  const state = reactive({
    step: 'select' as Step,
    accessory: undefined as AccessoryModel | undefined,
    /** A link that was just made is watched for a while before it counts. */
    link: 'none' as 'none' | 'connecting' | 'watched' | 'connected' | 'failed' | 'mismatch',
    isChecking: false,
    isInBootLoader: false,
    version: '',
    serialNumber: '',
    found: undefined as UpdateCheckResult | undefined,
    /** The user is asked whether to install what was found. */
    isOffered: false,
    upgrade: 'none' as 'none' | 'running' | 'done' | 'failed',
    percent: 0,
  })
  const { bluetooth, fileHelper } = DeApi
  const tell = (msg: string, icon = 'info') => void services.modal.showToast({ msg, icon, duration: 2000 })

  let attempts = 0
  /** Ends what earlier attempts still wait for. Answers whether this one is the last, as often as it is asked. */
  function beginAttempt(): () => boolean {
    attempts++
    const own = attempts
    return () => own === attempts
  }

  function failToConnect(reason: string) {
    beginAttempt()
    state.link = 'failed'
    tell(reason, 'error')
  }

  bluetooth.listenConnectStatus((isConnected) => {
    if (state.step !== 'upgrade') {
      const hadLink = state.link === 'watched' || state.link === 'connected'
      if (!isConnected && hadLink) failToConnect('device.connect.connect_break')
      return
    }
    // An update or a check tells by itself how it has ended.
    const isBusy = state.upgrade === 'running' || state.isChecking
    if (!isConnected && !isBusy) tell('device.connect.connect_break', 'error')
    state.link = isConnected ? 'connected' : 'none'
  })
  const disconnect = () => void bluetooth.disconnect().catch((error) => appLogger.warn('accessory stays linked', error))

  /** A link may be dead without a word: after a failure it is made anew. */
  let isDoubtful = false
  async function renewLink({ deviceID, type, subType }: AccessoryModel): Promise<void> {
    if (state.link === 'connected' && !isDoubtful) return
    if (!(await bluetooth.reconnect(RECONNECT_TIME, deviceID, type, subType))) throw new Error('it is not there')
    isDoubtful = false
  }

  async function select(accessory: AccessoryModel): Promise<void> {
    const isCurrent = beginAttempt()
    if (!(await mayUseBluetooth()) || !isCurrent()) return
    state.accessory = accessory
    state.step = 'connect'
    state.link = 'none'
    state.version = ''
    state.serialNumber = ''
    state.found = undefined
  }

  async function connect(): Promise<void> {
    const { accessory } = state
    const isCurrent = beginAttempt()
    if (!accessory || !(await mayUseBluetooth()) || !isCurrent()) return
    state.link = 'connecting'
    const { deviceID, type, subType } = accessory
    const isLinked = await bluetooth.startConnect(CONNECT_TIME, deviceID, type, subType).catch(() => false)
    if (!isCurrent()) return
    if (!isLinked) return failToConnect('device.connect.connect_failed')
    state.link = 'watched'
    isDoubtful = false
    await sleep(PAUSE)
    const isRight = isCurrent() && (await isOfModel(accessory).catch(() => false))
    if (!isCurrent()) return
    if (!isRight) {
      state.link = 'mismatch'
      return
    }
    await sleep(SETTLING)
    if (!isCurrent()) return
    state.link = 'connected'
    await sleep(SHOWING)
    if (!isCurrent()) return
    state.step = 'upgrade'
    await check()
  }

  /** Leads to the step before, or out of the page. */
  function back(): boolean {
    if (state.upgrade === 'running' || state.isOffered) return true
    if (state.step === 'select') return false
    beginAttempt()
    if (state.step === 'connect') void bluetooth.cancelScan(state.link === 'connecting').catch(() => undefined)
    disconnect()
    state.step = state.step === 'upgrade' ? 'connect' : 'select'
    state.link = 'none'
    state.upgrade = 'none'
    return true
  }

  async function readIdentity(accessory: AccessoryModel) {
    const version = await readVersion(accessory)
    if (state.serialNumber) return { version }
    await sleep(PAUSE)
    return { version, serialNumber: await readSerialNumber(accessory) }
  }

  async function check(): Promise<void> {
    const { accessory } = state
    if (!accessory || state.isChecking) return
    if (state.link !== 'connected' && !isDoubtful) return tell('device.status.please_connect_device')
    const isCurrent = beginAttempt()
    state.isChecking = true
    let failure = 'app_v2_2_1.querying_firmware_version'
    try {
      await renewLink(accessory)
      if (!state.version) {
        const isWaiting = await isInBootLoader(accessory)
        const identity = isWaiting ? {} : await readIdentity(accessory)
        if (!isCurrent()) return
        Object.assign(state, identity, { isInBootLoader: isWaiting })
      }
      failure = 'mobile.common.check_update_fail'
      const version = state.isInBootLoader ? NO_VERSION : state.version
      const found = await checkResourceVersion(version, accessory.contentId, { deviceId: state.serialNumber })
      if (!isCurrent()) return
      state.found = found ?? undefined
      state.isOffered = !!found
      if (!found) tell('device.firmware.latest_firmware', 'success')
    } catch (error) {
      appLogger.warn('accessory firmware was not asked for', error)
      if (!isCurrent()) return
      isDoubtful = true
      tell(failure, 'error')
    } finally {
      state.isChecking = false
    }
  }

  async function fetchFirmware(accessory: AccessoryModel, found: UpdateCheckResult): Promise<Uint8Array> {
    const updater = new ResourceUpdater({ resId: accessory.contentId, dest: `${DeApi.appDataPath}/temporary` })
    updater.checkResult = found
    const onProgress = (share: number) => {
      state.percent = Math.floor(DOWNLOADED * share)
    }
    const file = await updater.download({ useTimestamp: true, onProgress })
    if (!file) throw new Error('nothing was downloaded')
    try {
      await updater.checkDigest(file)
      return await fileHelper.readBytes(file)
    } finally {
      fileHelper.delete(file).catch((error: unknown) => appLogger.warn('left behind', file, error))
    }
  }

  async function install(accessory: AccessoryModel, found: UpdateCheckResult) {
    const { deviceID, type, subType } = accessory
    const bytes = await fetchFirmware(accessory, found)
    state.percent = DOWNLOADED
    await bluetooth.uploadFirmware(bytes, deviceID, type, subType, UPLOAD_TIME, (percent) => {
      if (percent >= 0) state.percent = DOWNLOADED + Math.floor(((SENT - DOWNLOADED) * percent) / 100)
    })
    state.percent = SENT
    await sleep(RESTART)
    if (!(await bluetooth.reconnect(RECONNECT_TIME, deviceID, type, subType))) throw new Error('it did not come back')
    state.isInBootLoader = false
    Object.assign(state, await readIdentity(accessory))
    const version = parseVersion(state.version)?.join('.')
    if (!version || compareVersionPadded(version, found.latestVersion, { onlyShared: true }) !== 0)
      throw new Error(`it has ${state.version || 'no version'} instead of ${found.latestVersion}`)
  }

  async function upgrade(): Promise<void> {
    const { accessory, found } = state
    state.isOffered = false
    if (!accessory || !found || state.upgrade === 'running') return
    state.upgrade = 'running'
    state.percent = 0
    try {
      await renewLink(accessory)
      await install(accessory, found)
      sensorsTrack('deviceUpgrade', { result: 'success' })
      state.upgrade = 'done'
      state.found = undefined
    } catch (error) {
      appLogger.warn('accessory upgrade', error)
      sensorsTrack('deviceUpgrade', { result: 'fail', failReason: String((error as Error)?.message ?? error) })
      isDoubtful = true
      state.upgrade = 'failed'
    }
  }

  return {
    state,
    select,
    connect,
    back,
    check,
    upgrade,
    /** Gives up one that turned out to be another model. */
    unlink() {
      disconnect()
      state.link = 'none'
    },
    leave() {
      beginAttempt()
      disconnect()
    },
  }
}
export type AccessoryUpgrade = ReturnType<typeof createAccessoryUpgrade>
