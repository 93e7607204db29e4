import type { AppServices } from '@/app/services'
import type { DeApi as Api } from '@/app/services/de-api'
import type { ImportOptions } from '@/canvas/core/actions/import'
import type { DisplayJSON } from '@/canvas/scene/display/types'
import type { UsedDeviceFile } from '@/device/discovery/used-devices'
import type * as framework from '@/extension-framework'

type Shared =
  | 'appHotFixManager'
  | 'deviceManager'
  | 'deviceService'
  | 'extManager'
  | 'localization'
  | 'processingValues'
  | 'projectStore'
  | 'settingManager'
  | 'userCenterManager'

interface Instances extends Pick<AppServices, Shared> {
  appFontManager: AppServices['fonts']
  connectFile: UsedDeviceFile
  jobs: typeof framework
}

/** What the application puts into its page, for functions that tests run there. */
declare global {
  var DE: Instances
  var dCanvasManager: AppServices['canvasStore']
  var DeApi: Api
  /** Puts elements onto the open page and selects them; the tests bring this along. */
  var putOnPage: (records: readonly DisplayJSON[], options?: ImportOptions) => void
}
