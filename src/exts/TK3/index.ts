import { guard, type HostContexts } from '@lathmere/framework'
import { NewerTkEvents, NewerTkExt, TK3_AREAS, TK3_OFFER, TK3_PROCESS, tkGuard, WORD } from '../tk'
import { version } from './ext.json'
import { look } from './look'

class Events extends NewerTkEvents {
  declare protected readonly ext: Ext

  protected override async readState(): Promise<void> {
    const { ext } = this
    ext.setKey(await ext.apis!.queryKeyLockStatus())
    await super.readState()
    ext.inBackground(ext.firstLoginFireAlert())
  }

  override onDisconnect(reason?: unknown): void {
    super.onDisconnect(reason)
    this.ext.extInfo = { originCalibrationModalVisible: false }
  }
}

/** Serial numbers of the machines whose flame alarm was switched on. */
const ALARMED = 'tk3FlameAlarms'

/** Fires only with its safety key. */
export class Ext extends NewerTkExt {
  isUsbKeyLock = false
  override readonly leavesModeOnStop = true

  constructor(contexts: HostContexts, platform?: string) {
    super(
      {
        id: 'TK3',
        name: 'TK3',
        alias: ['TK3R'],
        versionId: '33',
        version,
        productID: 'KTW3',
        extContentId: 'lmr-tk3-ext',
        firmwareContentId: 'lmr-tk2-firmware-2.0',
        look,
        processingArea: TK3_AREAS,
        process: TK3_PROCESS,
        offer: TK3_OFFER,
      },
      contexts,
      platform,
    )
  }
  protected override createEvents(): NewerTkEvents {
    return new Events(this)
  }

  override get lacksKey(): boolean {
    return !this.isUsbKeyLock
  }

  setKey(isInserted: boolean): void {
    this.isUsbKeyLock = isInserted
    this.deviceInfo = { isUsbKeyLock: isInserted }
  }

  protected override takeKeyWord(word: string): void {
    if (word === WORD.KEY_IN) this.setKey(true)
    else if (word === WORD.KEY_OUT) {
      this.setKey(false)
      this.noteLightOff()
    } else if (word === WORD.KEY_MISSING) {
      this.flags.errorSeen = true
      this.message.warning('device.process.no_key_lock')
      this.inBackground(this.transport.stop())
    }
  }

  /** Nothing moves on without the key, so the notice has no more to say. */
  protected override onMotionEnd(): void {
    if (this.previewDataSettings.isWalkBorder && this.lacksKey) this.showFramingNotice(false)
  }

  /** Machines leave the factory with their flame alarm off. */
  async firstLoginFireAlert(): Promise<void> {
    const { snCode = '' } = this.deviceInfo
    const alarmed = JSON.parse(localStorage.getItem(ALARMED) ?? '{}')
    if (alarmed[snCode]) return
    await this.apis!.setFlameAlarm(this.convertParams('N4', 'M310 '))
    localStorage.setItem(ALARMED, JSON.stringify({ ...alarmed, [snCode]: true }))
  }

  /** May the machine's safety settings be changed now? */
  validateSettings(): void {}
}

guard(Ext, 'validateSettings', tkGuard(['connect', 'isWorking'], 'callbacks'))
