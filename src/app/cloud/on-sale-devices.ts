import { request } from '../http/api-request'
import { appLogger } from '../log/app-logger'
import { getDomain } from './domains'

/** The name of the stored list of the models on sale: {code, status, sno} each. */
export const remoteDeviceConfigKey = 'remoteDeviceConfigKey'

/** Keeps the stored list when there is no answer or an empty one. */
export async function refreshOnSaleDevices(): Promise<void> {
  const baseURL = getDomain().domain.commonApi
  if (!baseURL) return
  try {
    const url = '/efficacy/v1/data/type/quorvel_onsale_devices/items'
    const devices = await request<unknown[]>({ baseURL, url })
    appLogger.info('======getRemoteDeviceConfig deviceList:', devices)
    if (devices?.length) localStorage.setItem(remoteDeviceConfigKey, JSON.stringify(devices))
  } catch (error) {
    appLogger.warn('======getRemoteDeviceConfig err:', error)
  }
}
