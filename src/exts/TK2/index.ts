import { compareVersion } from '@lathmere/common'
import type { HostContexts } from '@lathmere/framework'
import { NewerTkExt, TK2_AREAS, TK2_OFFER, TK2_PROCESS, updatePrintArea } from '../tk'
import { version } from './ext.json'
import { look } from './look'

/** Firmware up to this version does not tell when the head has arrived. */
const LAST_SILENT_FIRMWARE = '40.31.008'

export class Ext extends NewerTkExt {
  constructor(contexts: HostContexts, platform?: string) {
    super(
      {
        id: 'TK2',
        name: 'TK2',
        versionId: '31',
        version,
        productID: 'KTW2',
        extContentId: 'lmr-tk2-ext',
        firmwareContentId: 'lmr-tk2-firmware',
        look,
        processingArea: TK2_AREAS,
        process: TK2_PROCESS,
        offer: TK2_OFFER,
      },
      contexts,
      platform,
    )
  }

  get use008Firmware(): boolean {
    return compareVersion(this.deviceInfo.version, LAST_SILENT_FIRMWARE) > 0
  }

  /** The user must start framing by hand, when the head has come to its origin. */
  get isMatchAbsoluteTerm(): boolean {
    return this.isAbsoluteLocation && !this.use008Firmware && this.isWifiConnect
  }

  override get confirmsMoves(): boolean {
    return this.use008Firmware || !this.isWifiConnect
  }

  /** Sends the last framing once more. */
  uploadWalkBorderGcode006(): void {
    this.inBackground(this.startWalkBorder(this.lastFraming))
  }

  override lightAfterReturn(): Promise<void> {
    return this.setLowLight({ isLowLight: false, lightPower: this.settingParams.lightPower })
  }

  protected override onLocateModeChange(): void {
    super.onLocateModeChange()
    updatePrintArea(this)
  }
}
