import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { moveLegacyDevices } from './discovery/legacy-used-devices'

let hasRun = false
let releaseWaiting: () => void
const firstRun = new Promise<void>((resolve) => (releaseWaiting = resolve))

/** Makes the machine that was used last the current one. Once in a run, unless it is forced. */
export async function loadLastDevice(connects = false, force = false): Promise<void> {
  if (hasRun && !force) return
  hasRun = true
  const { deviceManager } = services
  try {
    if (deviceManager.currentInstanceId) return
    await moveLegacyDevices(services.deviceService.usedDeviceFile)
    await deviceManager.updateUsedDevices()
    const [last] = deviceManager.switchDevice
    if (!last) return
    const { updateTime: _time, connected: _connected, isInProcessing: _working, ...record } = last
    const ext = await deviceManager.loadExt(last.instanceId, record)
    await deviceManager.updateCurrentInstanceId(ext, undefined, undefined, true, false)
    if (connects) await connectLastDevice()
  } catch (error) {
    appLogger.error('last machine not restored', error)
  } finally {
    releaseWaiting()
  }
}

export const waitingFirstLoadLastDevice = (): Promise<void> => firstRun

export async function connectLastDevice(): Promise<void> {
  const { ext } = services.deviceManager
  if (ext && !ext.connected) await services.deviceManager.tryToConnectExt(ext, 'connectLastDevice')
}
