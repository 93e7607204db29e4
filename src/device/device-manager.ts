import { DEVICE_CANVAS_PLUGIN_TYPE } from '@/common/enums'
import { buildInstanceId } from '@/common/models'
import { setAnalyticsDevice } from '@/app/analytics/identities'
import { appLogger } from '@/app/log/app-logger'
import { findService, services, type AppServices } from '@/app/services'
import { NETWORK_DISCONNECT } from '@/app/updates/updater-manager'
import type { DeviceExt, DeviceInfoRecord } from '@/extension-framework'
import { formatTime } from '@/extension-framework/util/time'
import { DeviceConnections } from './device-connections'
import type { DeviceChange } from './device-records'
import { connectedHistory } from './discovery/connected-history'
import { EXT_UPDATE_WAY, type DiscoveredDevice, type ExtUpdateWay, type UsedDeviceRecord } from './types'

type Power = DeviceInfoRecord['power']
type DataSource = NonNullable<AppServices['dataSourceManage']['dataSource']>
type ResetPages = Parameters<DataSource['resetData']>[0]

const DEFAULT_MATERIAL_POWER = 10
const nothing = () => {}
const now = () => formatTime(new Date())

/** Milliseconds of a text such as "2026_12_23_03_07_04". */
function parseTime(text = ''): number {
  const [year, month, ...rest] = text.split('_').map(Number)
  return new Date(year, month - 1, ...(rest as [number])).getTime() || 0
}

const sorted = (power: Power, direction = 1): Power =>
  Array.isArray(power) ? [...power].sort((a, b) => (a - b) * direction) : power

const isSamePower = (current: Power, next: Power) =>
  Array.isArray(next) ? String(sorted(current)) === String(sorted(next)) : !current || current === next

/** A used machine that can be chosen. */
export interface SwitchEntry extends Omit<UsedDeviceRecord, 'updateTime'> {
  updateTime: number
  connected: boolean
  isInProcessing: boolean
}

/** The one place that joins machines with their extensions and says which of them is current. */
export class DeviceManager extends DeviceConnections {
  private found: DiscoveredDevice[] = []

  // Choosing

  confirmSwitch(change: DeviceChange): Promise<boolean> {
    return this.parts.confirmSwitch(change)
  }

  /** The used machines besides the current one, the last used first. */
  get switchDevice(): SwitchEntry[] {
    return Object.entries(this.usedDevices)
      .map(([key, record]) => {
        const [extId] = key.split(':')
        const instanceId = buildInstanceId({ extId, snCode: record.snCode, power: sorted(record.power, -1) })
        const { connected = false, isInProcessing = false } = this.data[instanceId] ?? {}
        return { ...record, extId, instanceId, updateTime: parseTime(record.updateTime), connected, isInProcessing }
      })
      .filter(({ extId, snCode = '' }) => {
        const [currentExtId, currentCode = ''] = this.currentInstanceId.split(':')
        return extId !== currentExtId || snCode !== currentCode
      })
      .sort((a, b) => b.updateTime - a.updateTime)
  }

  async changeDevice(instanceId: string): Promise<void> {
    const ext = await this.loadExt(instanceId)
    // Whoever chooses a machine wants it back, even after its connection was closed.
    ext.deviceInfo = { shouldTryConnect: true }
    await this.updateCurrentInstanceId(ext)
  }

  /** Fails when the user is asked and declines; the current machine then stays. */
  async updateCurrentInstanceId(
    ext: DeviceExt | undefined,
    onConfirm: () => void = nothing,
    onCancel: () => void = nothing,
    setsLastData = true,
    asks = true,
  ): Promise<void> {
    if (!ext) return
    const change = this.changeTo(ext)
    if (change && asks) {
      if (!(await this.parts.confirmSwitch(change))) {
        onCancel()
        await this.keepCurrent()
        throw new Error('cancel switch')
      }
      findService('canvasStore')?.canvasManager?.canvas?.clearSelected()
    }
    this.activate(ext, change, setsLastData)
    onConfirm()
  }

  /** The machine leaves the records; its model stays chosen, and a project keeps what it was made for. */
  async forgetDevice(instanceId: string): Promise<void> {
    const ext = this.getExt(instanceId)
    if (!ext) return
    const { id, usedInstanceId } = ext
    await this.closeAndRemoveDevice(instanceId)
    const isCurrent = instanceId === this.currentInstanceId
    this.removeExt(instanceId)
    await this.parts.deviceService.removeDevice(usedInstanceId)
    if (isCurrent) await this.updateCurrentInstanceId(await this.loadExt(id), undefined, undefined, false, false)
  }

  private changeTo(ext: DeviceExt): DeviceChange | undefined {
    const current = this.data[this.currentInstanceId]
    const next = this.data[ext.instanceId]
    if (!current?.extId) return undefined
    if (current.extId !== next?.extId) return 'extId'
    return ext.useEqualPowerInSwitch || isSamePower(current.power, next.power) ? undefined : 'power'
  }

  private async keepCurrent(): Promise<void> {
    if (this.ext) return void findService('dataSourceManage')?.update(this.ext)
    const { [this.currentInstanceId]: record } = this.data
    if (!record) return
    const ext = await this.loadExt(this.currentInstanceId, record)
    findService('dataSourceManage')?.update(ext)
    ext.deviceInfo = { shouldTryConnect: false }
  }

  private activate(ext: DeviceExt, change: DeviceChange | undefined, setsLastData: boolean): void {
    const { ext: previous, currentInstanceId } = this
    const canvas = findService('canvasStore')
    const materials = findService('materialStore')
    const isFirst = !this.data[currentInstanceId]?.extId
    materials?.setMaterialPower(DEFAULT_MATERIAL_POWER)
    if (Array.isArray(ext.deviceInfo.power)) materials?.setLaserSource('blue')

    const projectData = findService('dataSourceManage')?.dataSource?.projectData
    this.bindDataSource(ext)
    if (projectData && change) this.setLastDisplayData(projectData)
    canvas?.cleanCanvasBackdrop()
    if (change === 'extId' || isFirst) void this.updateWhenNewer(ext)
    if (change) canvas?.unRegisterPluginByType(DEVICE_CANVAS_PLUGIN_TYPE)
    if (previous && previous !== ext) previous.onInactivate()
    if (currentInstanceId !== ext.instanceId) this.updateCurrentExtInfo({})
    this.currentInstanceId = ext.instanceId
    // What went by an older id has no extension any more.
    for (const id of Object.keys(this.data)) if (!this.getExt(id)) delete this.data[id]
    ext.saveUsedDevice()
    if (isFirst && setsLastData) this.setLastDisplayData(projectData)
    if (ext.taskManager) ext.taskManager.currentInstanceId = ext.instanceId
    findService('processStore')?.addProcess(ext.instanceId)
    setAnalyticsDevice({ ...ext.deviceInfo, connectType: ext.deviceInfo.type, id: ext.id, extVersion: ext.version })
    this.notifyExtChange()
    void this.actionAfterActive(ext)
  }

  async actionAfterActive(ext: DeviceExt | undefined = this.ext): Promise<void> {
    if (!ext) return
    const wasConnected = ext.connected
    try {
      if (!wasConnected) await this.tryToConnectExt(ext, 'actionAfterActive')
      ext.deviceErrorManager.clearErrorIgnoreList()
    } catch (error) {
      appLogger.warn('not connected', ext.instanceId, error)
    }
    try {
      if (wasConnected && ext.instanceId === this.currentInstanceId) await ext.onActive()
      if (this.parts.isSingleDevice) await this.udpateAppCurrentDevcie(ext)
      else
        await this.parts.deviceService.addDevice({
          instanceId: ext.usedInstanceId,
          updateTime: now(),
          extId: ext.id,
        })
    } catch (error) {
      appLogger.error('after activation', ext.instanceId, error)
    }
  }

  /** Remembers the machine as the one that was used last. */
  async udpateAppCurrentDevcie(ext: DeviceExt): Promise<void> {
    const state = this.data[ext.instanceId]
    if (!this.parts.isSingleDevice || !state) return
    const { name, power, snCode, version, connectIdentity } = state
    const about = { name, power, snCode, version, ...(connectIdentity && { connectIdentity }) }
    await this.parts.deviceService.addDevice({
      ...about,
      ...{ updateTime: now(), extId: ext.id, instanceId: ext.usedInstanceId },
    })
  }

  /** Materials and parameters belong to the machine before: the elements keep only how they are processed. */
  private setLastDisplayData(projectData?: Map<string, any>): void {
    const canvas = findService('canvasStore')
    const pages: ResetPages = [...(projectData ?? [])].map(([id, { mode, data, displays }]) => ({
      ...{ id, mode, data: data?.[mode] ?? {} },
      displays: [...displays].map(([displayId, { type, isFill, processingType, processIgnore }]) => ({
        ...{ id: displayId, type, isFill, processingType, processIgnore },
      })),
    }))
    if (!pages.length && canvas?.canvasId)
      pages.push({ id: canvas.canvasId, mode: undefined, data: {}, displays: canvas.canvasDisplays ?? [] })
    findService('dataSourceManage')?.dataSource?.resetData(pages)
  }

  private async updateWhenNewer(ext: DeviceExt): Promise<void> {
    try {
      const hasUpdate = await services.extUpdates.checkShouldUpdate({ instanceId: ext.instanceId })
      if (hasUpdate && this.isAutoUpdateDeviceExt() && !ext.extInfo.hasUpdate)
        await this.updateExt(ext.id, ext.instanceId, EXT_UPDATE_WAY.AUTO)
    } catch (error) {
      appLogger.warn('检测是否需要更新扩展出错', error)
    }
  }

  // Projects made for a model

  /** The extension for a project: the current one when it will do. */
  async loadOpenProjectExtByExtId(extId?: string, power?: Power) {
    const isCurrentExt = !!extId && extId === this.extId
    if (!extId || isCurrentExt) {
      if (isCurrentExt && !this.connected && power) this.ext!.deviceInfo = { power }
      return { ext: this.ext, isPowerChange: false, isCurrentExt }
    }
    const ext = await this.loadExt(extId, { power })
    ext.deviceInfo = { power }
    return { ext, isPowerChange: false, isCurrentExt }
  }

  /** The same with several machines at hand: the one of the model that was used last. */
  async loadOpenProjectExt(extId?: string, power?: Power) {
    if (!extId) return { ext: this.ext, isPowerChange: false }
    const [used] = Object.values(this.usedDevices)
      .filter((record) => record.snCode && record.instanceId.split(':')[0] === extId)
      .sort((a, b) => parseTime(b.updateTime) - parseTime(a.updateTime))
    const isPowerChange = !!power && !!used && String(sorted(power)) !== String(sorted(used.power))
    const loaded = used && this.getExt(power ? `${used.instanceId}:${sorted(power, -1)}` : used.instanceId)
    const ext = loaded ?? (await this.loadExt(extId, { ...used, ...(power && { power }) }))
    return { ext, isPowerChange }
  }

  async loadProjectExt(extId?: string, power?: Power): Promise<{ ext?: DeviceExt; isCurrentExt?: boolean }> {
    return this.parts.isSingleDevice
      ? this.loadOpenProjectExtByExtId(extId, power)
      : this.loadOpenProjectExt(extId, power)
  }

  async checkCloseOneDeviceConnect(previous: DeviceExt | undefined, next: DeviceExt | undefined): Promise<void> {
    if (!this.parts.isSingleDevice || !previous?.instanceId || previous.id === next?.id) return
    // Its job goes on, and can be watched and stopped when the user comes back to it.
    if (previous.isInProcessing) return
    this.closeConnect(previous.instanceId)
    this.removeExt(previous.instanceId)
  }

  /** The editor asks when a project opens. */
  checkSingleConnect(): void {}

  // Searching

  async wifiList(onFound?: (list: DiscoveredDevice[], device: DiscoveredDevice) => void): Promise<DiscoveredDevice[]> {
    this.stopWifiList()
    const found = this.found
    await this.parts.deviceService.wifiList({
      onDiscover: (device) => {
        if (!device.product || !device.ip || found.some(({ ip }) => ip === device.ip)) return
        found.push(device)
        onFound?.([...found], device)
      },
    })
    return found
  }

  stopWifiList(): void {
    this.found = []
    this.parts.deviceService.stopWifiList()
  }

  getConnectedProductId(): string[] {
    return connectedHistory.data.items.flatMap(({ snCode, productID }) => (snCode && productID ? [productID] : []))
  }

  // Packages

  isAutoUpdateDeviceExt(): boolean {
    return services.settingManager.isAutoUpdateDeviceExt()
  }

  async updateExt(extId: string, instanceId: string, way: ExtUpdateWay, onDone?: () => void): Promise<void> {
    try {
      await services.extUpdates.updateExt(instanceId, way)
      // Who did not ask for the update is told more about it.
      if (this.isAutoUpdateDeviceExt() && services.modal.showHasNewExtDialog) services.modal.showHasNewExtDialog(extId)
      else this.tellUpdated(extId)
    } catch (error) {
      appLogger.error('extension not updated', extId, error)
      const isOffline = (error as { name?: string })?.name === NETWORK_DISCONNECT
      const msg = isOffline ? 'common.msg.driver_download_fail' : 'device.setting.upload_ext_fail'
      services.modal.showToast({ msg, icon: 'error' })
    } finally {
      onDone?.()
    }
  }

  /** Installs a package that the user has opened, and goes on with it. */
  async openLocalExt(path: string): Promise<void> {
    const { extManager } = this.parts
    try {
      const extId = services.extUpdates.modelOfFile(path)
      const instances = [...extManager.exts].filter(({ id }) => id === extId)
      if (instances.some((ext) => ext.isInProcessing)) throw new Error(`${extId} is working`)
      const deviceName = extManager.getTagNameById(extId)
      const isWanted = await services.modal.showConfirmDialog({
        title: services.localization.t('app_v2_2_1.install_software', { deviceName }),
        msg: 'app_v2_2_1.install_software_tip',
        cancelButtonText: 'common.msg.cancel',
      })
      if (!isWanted) return
      await services.extUpdates.addExtFile(path)
      const { currentInstanceId, connected } = this
      const record = this.data[currentInstanceId]
      for (const { instanceId } of instances) {
        this.closeConnect(instanceId)
        this.removeExt(instanceId)
      }
      if (record?.extId === extId) {
        const { power, snCode, version, name, connectIdentity, type } = record
        const ext = await this.loadExt(currentInstanceId, { power, snCode, version, name, connectIdentity, type })
        this.bindDataSource(ext)
        this.notifyExtChange()
        if (connected) await this.tryToConnectExt(ext, 'new package')
      }
      this.tellUpdated(extId)
    } catch (error) {
      appLogger.error('package not installed', path, error)
      services.modal.showToast({ msg: 'device.setting.upload_ext_fail', icon: 'error' })
    }
  }

  private tellUpdated(extId: string): void {
    const deviceName = this.parts.extManager.getTagNameById(extId) ?? extId
    services.modal.showToast({ msg: 'device.common.ext_updated_tip', params: { deviceName }, icon: 'info' })
  }
}
