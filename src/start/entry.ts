import { chooseTransport, connectDebugBridge, isNativeEnvironment } from '@/app/bridge'
import { fileHelper } from '@/app/files/file-helper'
import { becomeOnlyPage } from './only-page'

const startMain = () => import('./main')

chooseTransport()
if (isNativeEnvironment) void becomeOnlyPage().then(startMain)
else {
  const { installRemoteFetch } = await import('@/app/page/remote-fetch')
  installRemoteFetch()
  connectDebugBridge(fileHelper.getAPPHomePath, startMain)
}
