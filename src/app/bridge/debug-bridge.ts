import { hostGlobals } from './platform'
import { initBridge } from './transport'

/** Starts the page without a native host around it: the host's address is a setting. */
export function connectDebugBridge(askHomePath: () => Promise<string>, start: () => void): void {
  const address = localStorage.getItem('remote_device_ip') || 'localhost'
  initBridge(
    `ws://${address}:9527`,
    async () => {
      console.log('=> connect websocket success')
      hostGlobals.appDataPath = await askHomePath()
      console.log('=> app 根目录:', hostGlobals.appDataPath)
      start()
    },
    () => console.error('=> connect websocket error'),
  )
}
