import { appLogger } from './log/app-logger'
import { DeApi } from './services/de-api'

/** Shows a web page inside the application; a page without an address is not shown. */
export async function openBrowser(address: string): Promise<void> {
  if (!address) return
  try {
    await DeApi.openNative.openWebInApp(address)
  } catch (error) {
    appLogger.warn('page not opened', address.split('?')[0], error)
  }
}
