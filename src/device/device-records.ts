import { cloneDeep, mergeWith } from 'es-toolkit'
import { ref, shallowReactive, shallowRef } from 'vue'
import { isFramingState, mapDeviceStatus } from '@/common/device-status'
import { PROCESSING_EVENT } from '@/common/enums'
import { appLogger } from '@/app/log/app-logger'
import { findService } from '@/app/services'
import { FirmwareRemindList } from '@/app/settings/firmware-remind-list'
import type { DeviceExt } from '@/extension-framework'
import type { DeviceService } from './discovery/device-service'
import type { ExtManager } from './ext-manager'
import type { DeviceConfigCard, DeviceState, UsedDevices } from './types'

export interface DeviceManagerParts {
  extManager: ExtManager
  deviceService: DeviceService
  /** One machine at a time, as on phones. */
  isSingleDevice: boolean
  createContexts(): Promise<ConstructorParameters<typeof DeviceExt>[1]>
  addMessages(texts: Record<string, any>): void
  /** The user's answer, when another model or another laser takes over. */
  confirmSwitch(change: DeviceChange): Promise<boolean>
}

export type DeviceChange = 'extId' | 'power'

/** A job's end. */
const OVER: readonly (string | undefined)[] = [PROCESSING_EVENT.CANCEL_PROCESS, PROCESSING_EVENT.FINISH_PROCESS]

/** What is known of the machines of this run, and which of them is the current one. */
export abstract class DeviceRecords {
  readonly walkBorderTipModalVisible = ref(false)
  readonly autoFocusRemainModalVisible = ref(false)
  /** Count what changes outside reactive values, for those who watch it. */
  readonly extChange = ref(0)
  readonly dataChange = ref(0)
  /** One record for each loaded extension, replaced as a whole when it changes. */
  readonly data = shallowReactive<Record<string, DeviceState>>({})
  private readonly current = ref('')
  private readonly info = shallowRef<Record<string, any>>({})

  constructor(protected readonly parts: DeviceManagerParts) {}

  get currentInstanceId(): string {
    return this.current.value
  }

  protected set currentInstanceId(instanceId: string) {
    this.current.value = instanceId
  }

  get extInfo(): Record<string, any> {
    return this.info.value
  }

  updateCurrentExtInfo(info: Record<string, any>): void {
    this.info.value = info
  }

  get usedDevices(): UsedDevices {
    return this.parts.deviceService.usedDevices
  }

  async updateUsedDevices(): Promise<void> {
    await this.parts.deviceService.getUsedDevices()
  }

  getExt(instanceId: string): DeviceExt | undefined {
    return this.parts.extManager.ext(instanceId)
  }

  get ext(): DeviceExt | undefined {
    return this.getExt(this.currentInstanceId)
  }

  get extId(): string | undefined {
    return this.ext?.id
  }

  get currentData(): DeviceState | undefined {
    if (!this.currentInstanceId) return undefined
    const { ext } = this
    return { ...this.data[this.currentInstanceId], guideUrl: ext?.config.supportUrls?.guide, extId: ext?.id }
  }

  get deviceInfo(): DeviceState {
    return this.currentData ?? {}
  }

  get connected(): boolean {
    return this.currentData?.connected ?? false
  }

  get connectIdentity(): string | undefined {
    return this.currentData?.connectIdentity
  }

  get connectIdentityList(): (string | undefined)[] {
    return Object.values(this.data)
      .filter(({ connected, instanceId }) => connected && instanceId === this.currentInstanceId)
      .map(({ connectIdentity }) => connectIdentity)
  }

  get hasConnected(): boolean {
    return Object.values(this.data).some(({ connected }) => connected)
  }

  get isProcessing(): boolean {
    return this.connected && !!this.currentData?.isInProcessing
  }

  get isFraming(): boolean {
    return this.connected && isFramingState(this.switchProcessStatus(this.currentData?.currentStatus))
  }

  get dataSource(): any {
    return this.currentInstanceId ? findService('dataSourceManage')?.dataSource : undefined
  }

  get currentPower(): DeviceState['power'] {
    return this.deviceInfo.power ?? this.ext?.config.defaultPower
  }

  get showUpdateFirmware(): boolean {
    if (!this.ext) return false
    const { show, shouldUpdate, manualCheckUpdate } = this.deviceInfo.deviceFirmware ?? {}
    return !!show && !!shouldUpdate && (!!manualCheckUpdate || !FirmwareRemindList.has({ id: this.extId }))
  }

  get deviceConnectList(): Record<string, DeviceConfigCard> {
    return this.parts.extManager.deviceConnectList
  }

  getExtDeviceConnect(): Promise<void> {
    return this.parts.extManager.getExtDeviceConnect()
  }

  getSurpportExtIds(): string[] {
    return this.parts.extManager.extList.map(({ extId }) => extId)
  }

  notifyDataChange(): void {
    this.dataChange.value++
  }

  notifyExtChange(): void {
    this.extChange.value++
  }

  /** The extension of the machine that is connected at an address. */
  getConnectDevice(connectIdentity: string): DeviceExt | undefined {
    const found = Object.entries(this.data).find(
      ([, record]) => record.connected && record.connectIdentity === connectIdentity,
    )
    return found && this.getExt(found[0])
  }

  /** The current machine's own status word as a shared state. */
  switchProcessStatus(status?: string): string | undefined {
    return status ? mapDeviceStatus(status, this.ext?.config.process.processingStateMap) : PROCESSING_EVENT.IDLE
  }

  updateCurrentData(update: DeviceState): void {
    const instanceId = update.instanceId || this.currentInstanceId
    const ext = this.getExt(instanceId)
    if (!ext) return appLogger.debug('data of an extension that is not loaded', instanceId)
    const stored = this.data[instanceId]
    const { isInProcessing, hasUploadGcode } = ext
    this.data[instanceId] = mergeRecord(ext.id, stored, { ...update, isInProcessing, hasUploadGcode })
    const running = findService('processStore')?.shouldResumeProcessing(instanceId)
    if (running?.shouldResume) ext.hasUploadGcode = true
    const { currentStatus } = update
    if (currentStatus !== stored?.currentStatus && ext.hasUploadGcode)
      this.followJob(ext, currentStatus, running?.taskId)
    this.notifyDataChange()
  }

  private followJob(
    ext: DeviceExt & { handleProcessingTaskStatus?(status?: string): string },
    raw?: string,
    taskId = ext.deviceInfo.taskId,
  ): void {
    const mapped = mapDeviceStatus(raw, ext.config.process.processingStateMap, raw)
    const status = ext.handleProcessingTaskStatus ? ext.handleProcessingTaskStatus(mapped) : mapped
    if (!status) return
    findService('taskManager')?.checkTaskExist({ id: ext.id, deviceInfo: { ...ext.deviceInfo, taskId } })
    ext.generateProcessingTask(status).then(
      () => {
        if (!OVER.includes(status)) return
        ext.hasUploadGcode = false
        ext.firstStartProcess = true
      },
      (error: unknown) => appLogger.error('job not reported', ext.instanceId, error),
    )
    ext.pushProcessingStatusToMessageCenter(status)
  }
}

/** Lists are replaced. One model's records may lose what an update no longer names. */
function mergeRecord(extId: string, stored: DeviceState | undefined, update: DeviceState): DeviceState {
  if (!stored || extId === 'NL3') return { ...stored, ...update }
  return mergeWith(cloneDeep(stored), update, (_old, next) => (Array.isArray(next) ? next : undefined)) as DeviceState
}
