import { HostSocket } from './host-socket'

// Makes the page a native page: what a phone's host would define, defined by the host that served the page.
interface HostValues {
  homePath: string
  version: string
}

const page = globalThis as any
const { homePath, version } = page.lathmereHost as HostValues

const socket = new HostSocket((message) => page.openApi?.linkNativeCallBack?.(message))

page.LinkNative = {
  postMessage: (text: string) => socket.send(text),
  getAPPHomePath: () => homePath,
  getAppVersion: () => version,
  getAppMainPath: () => location.host,
  getDeviceBrand: () => 'desktop',
  mainWindowLoaded: () => undefined,
  finishInit: () => undefined,
}
