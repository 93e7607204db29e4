import { CONNECT_TYPE } from '@/common/enums'
import { buildInstanceId } from '@/common/models'
import { sleep } from '@/common/timing'
import { setAnalyticsDevice } from '@/app/analytics/identities'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { appLogger } from '@/app/log/app-logger'
import { findService } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { NativeApi } from '@/app/services/native-api'
import type { DeviceExt, DeviceInfoRecord } from '@/extension-framework'
import { connectKind } from './connect-kind'
import { DeviceRecords } from './device-records'
import type { MachineLink } from './links/machine-link'

/** A machine to connect: its address or port, and what is expected there. */
export interface ConnectRecord extends DeviceInfoRecord {
  /** "connect" when the user has just picked it: then nobody else can be there. */
  from?: string
  extId?: string
}

interface Attempt {
  isOver: boolean
  link?: MachineLink
}

const ATTEMPTS = 11
const ATTEMPT_PAUSE = 6000
const RECONNECT_TIME = 60_000

export const messageOf = (reason: unknown): string => (reason instanceof Error ? reason.message : String(reason))

/** Joins machines with their extensions, and brings back the current one after a drop. */
export abstract class DeviceConnections extends DeviceRecords {
  private cancelAttempt: ((reason: Error) => void) | undefined
  /** By address. */
  private readonly attempts = new Map<string, Set<Promise<unknown>>>()
  private readonly reconnecting = new Map<DeviceExt, Promise<void>>()
  /** By model: two calls at once must not make two instances of one machine. */
  private readonly loading = new Map<string, Promise<unknown>>()

  abstract updateCurrentInstanceId(
    ext: DeviceExt | undefined,
    onConfirm?: () => void,
    onCancel?: () => void,
    setsLastData?: boolean,
    asks?: boolean,
  ): Promise<void>
  abstract actionAfterActive(ext?: DeviceExt): Promise<void>
  abstract udpateAppCurrentDevcie(ext: DeviceExt): Promise<void>

  // Loading

  /** The loaded extension of a machine, an unbound one of its model, or a new one. */
  async loadExt(id: string, deviceInfo: DeviceInfoRecord = {}): Promise<DeviceExt> {
    const [extId] = id.split(':')
    const load = async () => {
      const loaded = this.getExt(id) ?? this.getExt(extId)
      if (!loaded) return this.loadNewExt(extId, deviceInfo)
      loaded.deviceInfo = deviceInfo
      void this.udpateAppCurrentDevcie(loaded)
      this.parts.addMessages(loaded.lang)
      loaded.saveUsedDevice()
      this.setRemindLaterTime(loaded)
      return loaded
    }
    const task = (this.loading.get(extId) ?? Promise.resolve()).then(load, load)
    this.loading.set(extId, task)
    return task
  }

  private async loadNewExt(extId: string, deviceInfo: DeviceInfoRecord): Promise<DeviceExt> {
    const contexts = await this.parts.createContexts()
    const ext = await this.parts.extManager.load(extId, deviceInfo, contexts)
    ext.saveUsedDevice()
    this.setRemindLaterTime(ext)
    ext.on('disconnect', () => void this.handleDrop(ext))
    this.updateCurrentData({
      ...{ extId, connectIdentity: '', ...ext.deviceInfo },
      ...{ connected: false, wifiConnect: false, shouldTryConnect: true },
      guideUrl: ext.config.supportUrls?.guide,
      instanceId: ext.instanceId,
    })
    const { canvasId = '' } = findService('canvasStore') ?? {}
    ext.canvasId = canvasId
    findService('processStore')?.addProcess(ext.instanceId)
    this.parts.addMessages(ext.lang)
    return ext
  }

  removeExt(instanceId: string): void {
    this.parts.extManager.unloadExt(instanceId)
    findService('processStore')?.removeProcess(instanceId)
    delete this.data[instanceId]
  }

  setRemindLaterTime(ext: DeviceExt): void {
    const { confirmFirmwareRemindLaterTime } = this.usedDevices[ext.usedInstanceId] ?? {}
    if (confirmFirmwareRemindLaterTime) ext.deviceInfo = { confirmFirmwareRemindLaterTime }
  }

  // Connecting

  /** Connects a machine; the caller makes it the current one. */
  async connectExt(record: ConnectRecord): Promise<DeviceExt> {
    const identity = record.connectIdentity ?? ''
    const attempt: Attempt = { isOver: false }
    const cancelled = new Promise<never>((_, reject) => (this.cancelAttempt = reject))
    const connecting = this.track(identity, this.connectMachine(record, attempt))
    const track = (result: object) =>
      sensorsTrack('connectDevice', { ...result, extId: record.extId, connectType: connectKind.type })
    try {
      const ext = await Promise.race([connecting, cancelled])
      this.bindDataSource(ext)
      await ext.onConnected()
      const { version: extVersion, id, deviceInfo } = ext
      setAnalyticsDevice({ ...deviceInfo, connectType: deviceInfo.type, id, extVersion })
      track({ result: 'success' })
      this.notifyExtChange()
      return ext
    } catch (reason) {
      attempt.isOver = true
      attempt.link?.destroyWorker(true)
      if (this.ext) findService('dataSourceManage')?.update(this.ext)
      track({ result: 'fail', failReason: messageOf(reason) })
      this.checkDeviceConnectStatus(identity)
      this.notifyDataChange()
      throw new Error(`connectExt error ${messageOf(reason)}`, { cause: reason })
    }
  }

  cancelConnectExt(): void {
    this.cancelAttempt?.(new Error('cancel connect'))
  }

  private async connectMachine(given: ConnectRecord, attempt: Attempt): Promise<DeviceExt> {
    const { deviceService } = this.parts
    const identity = given.connectIdentity ?? ''
    const isCable = given.type === CONNECT_TYPE.SERIAL
    // Between two steps the user may have given up, or a newer attempt may have taken the link.
    const goOn = () => {
      if (attempt.isOver) throw new Error('cancel connect')
      if (attempt.link && !attempt.link.isOpen) throw new Error('the link was closed')
    }
    let ext: DeviceExt | undefined
    try {
      const record = given.from === 'connect' || isCable ? given : await this.identify(given)
      const { extId = '', snCode: expected, version } = record
      goOn()
      ext = await this.loadExt(record.instanceId || this.loadedIdOf(extId, expected) || extId)
      ext.deviceInfo = { version }
      const protocols = ext.getProtocolConfig(isCable ? CONNECT_TYPE.SERIAL : CONNECT_TYPE.WIFI)
      const useSocket = !ext.deviceInfo.version || ext.useSocket
      const link = isCable
        ? await deviceService.getByPort(identity, protocols)
        : await deviceService.getById(identity, protocols, useSocket)
      attempt.link = link
      goOn()
      if (!link?.productData) throw new Error('ext or device is node load')
      const { snCode, power: reported } = (await link.apis.deviceInfo({})) ?? {}
      goOn()
      if (!snCode) throw new Error('未获取到设备SN码')
      if (isCable && expected && snCode !== expected) throw new Error('another machine is on the cable')
      const power = reported || Object.values(this.usedDevices).find((used) => used.snCode === snCode)?.power
      const instanceId = buildInstanceId({ extId: ext.id, snCode, power: ext.useEqualPowerInSwitch ? 0 : power })
      ext = await this.loadExt(instanceId, { snCode, power, connectIdentity: identity })
      goOn()
      const { device: before } = ext
      this.bindDeviceToExt(link, ext)
      const type = record.type ?? CONNECT_TYPE.WIFI
      const { info } = await ext.init(link, isCable ? type : CONNECT_TYPE.WIFI)
      goOn()
      // A machine that is met by cable is left on the air: it would say everything twice.
      if (before !== link) before?.destroyWorker(true)
      const { confirmFirmwareRemindLaterTime } = this.deviceInfo
      ext.deviceInfo = {
        ...record,
        ...info,
        ...{ snCode, extId: ext.id, instanceId, type },
        ...(!isCable && { ip: identity }),
        ...(power && { power }),
        ...{ shouldTryConnect: true, wifiConnect: type === CONNECT_TYPE.WIFI },
        ...(confirmFirmwareRemindLaterTime && ext.id === this.extId && { confirmFirmwareRemindLaterTime }),
      }
      return ext
    } catch (error) {
      attempt.link?.destroyWorker(true)
      // The current extension may have learnt its machine's name and go by a new id.
      if (ext && this.currentInstanceId && !this.ext) this.currentInstanceId = ext.instanceId
      throw error
    }
  }

  /** Makes sure that the expected machine is still the one at its address. */
  private async identify(record: ConnectRecord): Promise<ConnectRecord> {
    const found = await this.parts.deviceService.getInfoByIp(record.connectIdentity ?? '')
    const isExpected = found?.snCode ? found.snCode === record.snCode : found?.extId === record.extId
    if (!found || !isExpected) throw new Error(`${record.from}: snCode or extId error`)
    return { ...record, ...found, snCode: record.snCode }
  }

  /** With the machine's own instance at hand, no other one of its model is needed. */
  private loadedIdOf(extId: string, snCode: unknown): string | undefined {
    for (const { usedInstanceId, instanceId } of this.parts.extManager.exts)
      if (snCode && usedInstanceId === `${extId}:${snCode}`) return instanceId
    return undefined
  }

  /** The extension hears all that the machine says, and of its loss. */
  bindDeviceToExt(link: MachineLink, ext: DeviceExt): void {
    link.removeAllListeners?.()
    link.setMsgCallback((message) => ext.deviceCmdParsing(message))
    link.setDisconnectCallback(() => {
      appLogger.info('disconnect', link.connectIdentity)
      ext.emit('disconnect')
    })
  }

  protected bindDataSource(ext: DeviceExt): void {
    const manage = findService('dataSourceManage')
    if (manage?.dataSource) manage.update(ext)
    else manage?.init(ext, findService('canvasStore')?.canvasManager)
  }

  /** While a machine is being connected its old link is closed already, which is no drop. */
  private async track<T>(identity: string, connecting: Promise<T>): Promise<T> {
    const running = this.attempts.get(identity) ?? new Set()
    this.attempts.set(identity, running.add(connecting))
    let isGood = false
    try {
      const result = await connecting
      isGood = true
      return result
    } finally {
      running.delete(connecting)
      if (!running.size) {
        this.attempts.delete(identity)
        if (!isGood) this.checkDeviceConnectStatus(identity)
      }
    }
  }

  // Losing and ending

  /** Tells the extensions whose link to the address has ended. */
  checkDeviceConnectStatus(connectIdentity: string): void {
    if (this.attempts.has(connectIdentity)) return
    for (const [instanceId, record] of Object.entries(this.data)) {
      if (!record.connected || record.connectIdentity !== connectIdentity) continue
      const ext = this.getExt(instanceId)
      if (!ext || ext.device?.isOpen) continue
      ext.device?.close()
      // A link that was replaced in silence says nothing more.
      if (ext.connected) ext.emit('disconnect')
    }
    this.notifyDataChange()
  }

  private async handleDrop(ext: DeviceExt): Promise<void> {
    try {
      await ext.onDisconnect()
      DeApi.openNative.deviceDidConnect(false).catch(() => undefined)
      findService('processStore')?.pauseTimer(ext.instanceId)
      await this.tryToConnectExt(ext, 'active Ext DisConnect')
    } catch (error) {
      appLogger.warn('not connected again', ext.instanceId, error)
    }
  }

  closeConnect(instanceId: string): void {
    const record = this.data[instanceId]
    if (!record) return
    const ext = this.getExt(instanceId)
    if (ext) ext.deviceInfo = { shouldTryConnect: false }
    this.data[instanceId] = { ...this.data[instanceId], shouldTryConnect: false }
    const isBound = !!record.connectIdentity && !!record.connected
    if (isBound || ext?.device?.isOpen) ext?.device?.close()
    this.checkDeviceConnectStatus(record.connectIdentity ?? '')
  }

  async closeAndRemoveDevice(instanceId: string): Promise<void> {
    const { connectIdentity, connected } = this.data[instanceId] ?? {}
    this.closeConnect(instanceId)
    if (this.parts.isSingleDevice && connectIdentity && connected)
      this.parts.deviceService.closeConnect(connectIdentity)
  }

  // Connecting again

  async reconnectDevice(instanceId: string): Promise<DeviceExt | undefined> {
    const { connected, snCode, version, name, type, ...record } = this.data[instanceId] ?? {}
    const known = this.getExt(instanceId)
    if (connected) return known
    const connectIdentity = record.connectIdentity || this.usedDevices[known?.usedInstanceId ?? '']?.connectIdentity
    const ext = await this.connectExt({
      ...{ instanceId, connectIdentity, snCode, version, name, type },
      extId: record.extId ?? this.extId,
    })
    if (ext.instanceId === this.currentInstanceId) void this.actionAfterActive(ext)
    return ext
  }

  /** Tries until the machine is back, the user has turned to another one, or a minute is over. */
  tryToConnectExt(ext: DeviceExt, reason: string): Promise<void> {
    const running = this.reconnecting.get(ext)
    if (running) return running
    const loop = this.reconnect(ext, reason).finally(() => this.reconnecting.delete(ext))
    this.reconnecting.set(ext, loop)
    return loop
  }

  private async reconnect(ext: DeviceExt, reason: string): Promise<void> {
    if (!this.usedDevices[ext.usedInstanceId]?.connectIdentity) return
    appLogger.info('reconnect', ext.instanceId, reason)
    const start = Date.now()
    const isOver = () =>
      ext.connected ||
      ext.instanceId !== this.currentInstanceId ||
      this.showUpdateFirmware ||
      this.data[ext.instanceId]?.shouldTryConnect === false ||
      Date.now() - start > RECONNECT_TIME
    for (let count = 0; count < ATTEMPTS; count++) {
      if (count) await sleep(ATTEMPT_PAUSE)
      if (isOver()) return
      await this.attemptToReconnect(ext)
      if (isOver()) return
    }
    throw new Error(`${ext.instanceId} did not come back`)
  }

  private async attemptToReconnect(ext: DeviceExt): Promise<void> {
    // The record of used machines may be a moment behind.
    const { connectIdentity = '', type } = ext.deviceInfo.connectIdentity
      ? ext.deviceInfo
      : (this.usedDevices[ext.usedInstanceId] ?? {})
    const running = this.attempts.get(connectIdentity)
    if (running) return void (await Promise.allSettled(running))
    if (!(await NativeApi.requestNetPermission())) return
    const wasCurrent = ext.instanceId === this.currentInstanceId
    const { snCode } = ext.deviceInfo
    let connected: DeviceExt
    try {
      connected = await this.connectExt({
        ...{ extId: ext.id, type: type === CONNECT_TYPE.SERIAL ? type : CONNECT_TYPE.WIFI },
        ...{ connectIdentity, from: 'tryToConnectExt', snCode },
      })
    } catch (error) {
      return appLogger.warn('not connected yet', ext.instanceId, messageOf(error))
    }
    if (wasCurrent && connected.id === this.extId) {
      const giveUp = () => this.updateCurrentData({ instanceId: ext.instanceId, shouldTryConnect: false })
      this.updateCurrentInstanceId(connected, undefined, giveUp, true, !this.parts.isSingleDevice).catch((error) =>
        appLogger.warn('the machine that came back was not taken', error),
      )
    } else if (this.parts.isSingleDevice && connected.instanceId !== this.currentInstanceId) {
      // The user has turned to another machine meanwhile.
      this.closeConnect(connected.instanceId)
      if (this.ext) await this.udpateAppCurrentDevcie(this.ext)
    }
  }
}
