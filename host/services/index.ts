import type { CreateService } from '../bridge/service'
import { createAppService } from './app'
import { createBluetoothService } from './bluetooth'
import { createEventStoreService } from './event-store'
import { createFileService } from './files'
import { createFontService } from './fonts'
import { createImageService } from './images'
import { createKitService } from './kit'
import { createLogService } from './log-file'
import { createMaterialService } from './materials'
import { createNativeService } from './native'
import { createNetworkService } from './network'
import { createPagePlaceService } from './page-place'
import { createPermissionService } from './permissions'
import { createPingService } from './ping'
import { createSerialService } from './serial'
import { createWebSocketService } from './web-socket'
import { createWifiService } from './wifi'

/** Every service that the page can address. */
export const services: CreateService[] = [
  createAppService,
  createFileService,
  createKitService,
  createNetworkService,
  createPingService,
  createWebSocketService,
  createWifiService,
  createSerialService(),
  createBluetoothService,
  createPermissionService,
  createNativeService,
  createMaterialService,
  createEventStoreService,
  createLogService,
  createFontService,
  createImageService,
  createPagePlaceService,
]
