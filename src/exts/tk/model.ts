import type { ExtensionConfig } from '@lathmere/framework'
import type { TkOffer } from './catalogues'
import type { PictureOptions } from './pictures'
import type { TkProcessSettings } from './process-settings'

/** What is one machine's own within the family. */
export interface TkModel {
  id: string
  name: string
  alias?: string[]
  /** Second number of its firmware versions. */
  versionId: string
  /** Of the package. */
  version: string
  productID: string
  extContentId: string
  firmwareContentId: string
  look: Omit<PictureOptions, 'scene'>
  processingArea: ExtensionConfig['processingArea']
  process: TkProcessSettings
  offer: TkOffer
  canvasPluginMap?: ExtensionConfig['canvasPluginMap']
}
