import EventEmitter from 'eventemitter3'
import { shallowReactive } from 'vue'
import { PlatForm } from '@/common/enums'
import { appLogger } from '@/app/log/app-logger'
import type { DeviceExt, DeviceInfoRecord, HostContexts } from '@/extension-framework'
import type { ExtClass } from './ext-packages'
import type { DeviceConfigCard, ExtensionEntry } from './types'

interface Packages {
  readTable(): Promise<ExtensionEntry[]>
  readCard(extId: string): Promise<DeviceConfigCard | undefined>
  importExt(extId: string): Promise<ExtClass>
}

/** Knows the machine models, loads their extensions and holds the loaded ones: one instance for each machine. */
export class ExtManager {
  readonly EVENTS = { CREATED: 'created' } as const
  readonly $ev = new EventEmitter<'created'>()
  extList: ExtensionEntry[] = []
  readonly exts = new Set<DeviceExt>()
  /** The connect cards of the models, by their ids; they come one after the other. */
  readonly deviceConnectList = shallowReactive<Record<string, DeviceConfigCard>>({})

  constructor(private readonly packages: Packages) {}

  async init(): Promise<void> {
    if (this.extList.length) return
    try {
      this.extList = await this.packages.readTable()
    } catch (error) {
      appLogger.error('初始化扩展列表失败', error)
    }
  }

  entryOf(extId: string): ExtensionEntry | undefined {
    return this.extList.find((entry) => entry.extId === extId)
  }

  getTagNameById(extId: string): string | undefined {
    return this.entryOf(extId)?.tagName
  }

  async getExtDeviceConnect(): Promise<void> {
    if (Object.keys(this.deviceConnectList).length) return
    for (const { extId } of this.extList)
      this.packages.readCard(extId).then(
        (card) => {
          if (card) this.deviceConnectList[card.extId ?? card.id ?? extId] = card
        },
        (error) => appLogger.warn('加载指定扩展配置失败==>', extId, error),
      )
  }

  /** A new instance, which has not met its machine yet. */
  async load(extId: string, deviceInfo: DeviceInfoRecord | undefined, contexts: HostContexts): Promise<DeviceExt> {
    if (!this.entryOf(extId)) throw new Error(`can't found '${extId}'.`)
    try {
      const Ext = await this.packages.importExt(extId)
      const ext = new Ext(contexts, PlatForm.Mobile)
      ext.createTime = new Date().toLocaleString()
      ext.deviceInfo = deviceInfo ?? {}
      this.exts.add(ext)
      appLogger.info('加载扩展版本号为', extId, ext.version)
      this.$ev.emit(this.EVENTS.CREATED, ext)
      ext.extInfo = { shouldUpdate: false, hasUpdate: false }
      return ext
    } catch (error) {
      appLogger.error('load ext', extId, error)
      throw new Error(`load ext '${extId}' error. ${error}`, { cause: error })
    }
  }

  /** An instance's id changes when it meets its machine. */
  ext(instanceId: string): DeviceExt | undefined {
    for (const ext of this.exts) if (ext.instanceId === instanceId) return ext
    return undefined
  }

  unloadExt(instanceId: string): void {
    const ext = this.ext(instanceId)
    if (!ext) return
    this.exts.delete(ext)
    ext.dispose()
  }
}
