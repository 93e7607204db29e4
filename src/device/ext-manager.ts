import { shallowReactive } from 'vue'
import { appLogger } from '@/app/log/app-logger'
import { createMachine, instanceIdOf, type App, type Machine, type Model } from '@/extension-framework'
import type { DeviceConfigCard, ExtensionEntry } from './types'

interface Packages {
  readTable(): Promise<ExtensionEntry[]>
  readCard(extId: string): Promise<DeviceConfigCard | undefined>
  importModel(extId: string): Promise<Model>
}

/** Knows the machine models, loads their packages and holds the machines. */
export class ExtManager {
  extList: ExtensionEntry[] = []
  readonly machines = shallowReactive(new Set<Machine>())
  /** The connect cards of the models, by their ids; they come one after the other. */
  readonly deviceConnectList = shallowReactive<Record<string, DeviceConfigCard>>({})

  private cards?: Promise<unknown>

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

  /** Reads the cards of all models. */
  async getExtDeviceConnect(): Promise<void> {
    this.cards ??= Promise.all(this.extList.map(({ extId }) => this.readCard(extId)))
    await this.cards
    // Whoever finds none may ask again.
    if (!Object.keys(this.deviceConnectList).length) this.cards = undefined
  }

  private async readCard(extId: string): Promise<void> {
    try {
      const card = await this.packages.readCard(extId)
      if (card) this.deviceConnectList[card.extId ?? card.id ?? extId] = card
    } catch (error) {
      appLogger.warn('加载指定扩展配置失败==>', extId, error)
    }
  }

  async loadModel(extId: string): Promise<Model> {
    if (!this.entryOf(extId)) throw new Error(`can't found '${extId}'.`)
    try {
      const model = await this.packages.importModel(extId)
      appLogger.info('加载扩展版本号为', extId, model.version)
      return model
    } catch (error) {
      appLogger.error('load ext', extId, error)
      throw new Error(`load ext '${extId}' error. ${error}`, { cause: error })
    }
  }

  /** Makes a machine that has not been met yet. */
  async create(extId: string, app: App): Promise<Machine> {
    const machine = createMachine(await this.loadModel(extId), app)
    this.machines.add(machine)
    return machine
  }

  /** A machine's id changes when it is met. */
  find(instanceId: string): Machine | undefined {
    for (const machine of this.machines) if (instanceIdOf(machine) === instanceId) return machine
    return undefined
  }

  remove(machine: Machine): void {
    this.machines.delete(machine)
  }
}
