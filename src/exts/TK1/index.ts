import type { HostContexts } from '@lathmere/framework'
import { TK1_AREAS, TK1_OFFER, TK1_PROCESS, TkExt } from '../tk'
import { version } from './ext.json'
import { look } from './look'

export class Ext extends TkExt {
  protected readonly lastVersionWithoutSocket = '40.30.010'

  constructor(contexts: HostContexts, platform?: string) {
    super(
      {
        id: 'TK1',
        name: 'TK1',
        versionId: '30',
        version,
        productID: 'PDX1',
        extContentId: 'lmr-tk1-ext',
        firmwareContentId: 'lmr-tk1-firmware',
        look,
        processingArea: TK1_AREAS,
        process: TK1_PROCESS,
        offer: TK1_OFFER,
      },
      contexts,
      platform,
    )
  }

  override getProcessingSteps(): { name: string }[] {
    const steps = this.isWifiConnect ? ['PREVIEW', 'UPLOAD', 'PROCESSING'] : ['PREVIEW', 'PROCESSING']
    return steps.map((name) => ({ name }))
  }
}
