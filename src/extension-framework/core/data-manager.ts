/*
 * Stores three records of an extension and decides how writes to them are merged. General data is
 * merged deeply in place, while the extension and device records are replaced by new objects and
 * announced through the extension's emitter. A write to the device record can also end the
 * connection, when it names another laser head.
 */
import { mergeWith } from 'es-toolkit'
import { SYSTEM_EVENT } from '@/common/enums'
import type { DeviceExt } from './device-ext'
import type { DeviceInfoRecord } from './types'

export interface ExtensionData {
  canvasId: string
  connected: boolean
  connectType: string
  customProjectData?: Record<string, any>
  [field: string]: any
}

/**
 * Zero counts as present because it is a number; undefined and an empty text do not.
 */
const isPresent = (power: unknown) => typeof power === 'number' || !!power

/** Keeps an extension's records, merges what is written into them and tells of changes. */
export class DataManager {
  private extensionData: ExtensionData = { canvasId: '', connected: false, connectType: '' }
  private extensionInfo: Record<string, any> = {}
  private machineInfo: DeviceInfoRecord = {}

  constructor(private readonly ext: DeviceExt) {}

  get data(): ExtensionData {
    return this.extensionData
  }

  /** Merges deeply; lists are replaced. */
  set data(fields: Partial<ExtensionData>) {
    mergeWith(this.extensionData, fields, (_old, next) => (Array.isArray(next) ? next : undefined))
  }

  get extInfo(): Record<string, any> {
    return this.extensionInfo
  }

  set extInfo(fields: Record<string, any>) {
    this.extensionInfo = { ...this.extensionInfo, ...fields }
    this.ext.emit(SYSTEM_EVENT.UPDATE_EXT_INFO, { ...this.extensionInfo, instanceId: this.ext.instanceId })
  }

  get deviceInfo(): DeviceInfoRecord {
    return this.machineInfo
  }

  set deviceInfo(fields: DeviceInfoRecord) {
    const { ext } = this
    const old = this.machineInfo.power ?? 0
    // A reading of 0 does not replace a known power. With 10 known, { power: 0 } becomes { power:
    // 10 }; otherwise the comparison below would take it for another head and disconnect.
    const changes = old && fields.power === 0 ? { ...fields, power: old } : fields
    const isOtherHead =
      ext.connected &&
      !ext.useEqualPowerInSwitch &&
      isPresent(changes.power) &&
      isPresent(old) &&
      String(changes.power) !== String(old)
    if (isOtherHead) {
      // With another head it is another machine: it comes back under a new id.
      ext.logInfo('laser head changed', old, changes.power, ext.instanceId)
      ext.deviceContext.deviceService.closeConnect(ext.device!.connectIdentity)
      // Nothing of this write is kept, not even fields other than the power.
      return
    }
    this.machineInfo = { ...this.machineInfo, ...changes }
    ext.emit(SYSTEM_EVENT.UPDATE_DEVICE_INFO, { ...this.machineInfo, instanceId: ext.instanceId })
    // Gets only the written fields, not the whole record.
    ext.processing?.setupProcessingEvent(changes)
  }
}
