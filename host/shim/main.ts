import { application, openWaitingFiles, watchActivity, watchDrops } from './activity'
import { watchBackButton } from './back-button'
import { clipboardMethods } from './clipboard'
import { fileMethods } from './files'
import { PageHost } from './page-host'
import { pageId } from './page-id'
import { PhoneSettings } from './phone-settings'
import { appMethods, nativeMethods } from './system'

// Makes the page a native page: what a phone's host would define, defined by the host that served the page.
const page = globalThis as any
const { homePath, version } = page.lathmereHost as { homePath: string; version: string }

const host = new PageHost((message) => page.openApi?.linkNativeCallBack?.(message))
host.take('qapp', appMethods(host))
host.take('qfile', fileMethods(host))
host.take(
  'qnative',
  nativeMethods(host, () => application.openApi?.didCloseWebviewInApp?.()),
)
host.take('qnative', clipboardMethods(host))

// Pages of earlier builds don't notice that the application was replaced.
const findsUpdates = true
host.take('qpage', {
  enter: () => host.call('qpage', 'enter', pageId, findsUpdates),
  takeOver: () => host.call('qpage', 'takeOver', pageId, findsUpdates),
  leave: () => host.call('qpage', 'leave', pageId),
})

const settings = new PhoneSettings(host)
host.take('qwifi', { openWifiPage: settings.open })
host.take('qpermission', { openLocationPage: settings.open, openAppPermissionPage: settings.open })
host.take('qbluetooth', { openBluetoothSettingsPage: settings.open })

page.LinkNative = {
  postMessage: (text: string) => host.post(text),
  getAPPHomePath: () => homePath,
  getAppVersion: () => version,
  getAppMainPath: () => location.host,
  getDeviceBrand: () => 'desktop',
  finishInit: () => undefined,
  mainWindowLoaded: () => void openWaitingFiles(host),
}
// The account's cookie is the page's own here: there is no other view that would need it.
page.updateToken = { postMessage: () => undefined }

watchActivity(settings)
watchBackButton()
watchDrops(host)
