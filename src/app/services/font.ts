import { gLinkGlobal } from '../bridge/platform'
import { DFService } from '../bridge/service'

export class FontService extends DFService {
  constructor() {
    super('qfont')
  }

  /** The files of the system's fonts. */
  getFontPaths = () =>
    this.request<string[]>('getFontPaths', gLinkGlobal.gLinkIsAndroid ? [] : [gLinkGlobal.gLinkFetchHost], 15_000)
}
