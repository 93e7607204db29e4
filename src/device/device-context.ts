import { commonEventNames, messageEventNames, projectEventNames } from '@/common/view-events'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { postMessageToMain } from '@/app/services/post-message'
import type { DeviceContext } from '@/extension-framework'

/** The machine's side of the application; the same for all extensions. */
export const createDeviceContext = (): DeviceContext => ({
  logger: appLogger,
  postMessageToMain,
  projectEventNames,
  messageEventNames,
  commonEventNames,
  qcm: DeApi.wasmKit,
  get appDataPath() {
    return DeApi.appDataPath
  },
  fs: DeApi.fs,
  fileHelper: DeApi.fileHelper,
  get version() {
    return DeApi.version
  },
  deviceService: services.deviceService,
  uploadGcode: ({ url, path, ...options }) => DeApi.uploadGcode(url, path, { ...options, contentType: 'text/plain' }),
  sliceImage: DeApi.sliceImage,
  ignorePing: (isIgnored, ip) => services.deviceService.ignorePing(isIgnored, ip),
  openNative: DeApi.openNative,
})
