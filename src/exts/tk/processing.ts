/*
 * Before the base class parses a request, notes in the preview settings whether it is a frame, and
 * in localStorage whether positioning is absolute.
 */
import { BaseProcessing } from '@lathmere/framework'
import type { TkExt } from './ext'

export class TkProcessing extends BaseProcessing {
  declare protected readonly ext: TkExt

  override async parseData(request: Parameters<BaseProcessing['parseData']>[0]): Promise<void> {
    const { ext } = this
    ext.previewDataSettings.isWalkBorder = request.isWalkBorder
    localStorage.setItem('last_processing_location', ext.isAbsoluteLocation ? '1' : '0')
    await super.parseData({ ...request })
  }
}
