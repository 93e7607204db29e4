import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { moveLegacyDevices } from './discovery/legacy-used-devices'

let hasRun = false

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
    await deviceManager.choose(await deviceManager.loadUsed(last))
    await deviceManager.connectThoseAtWork()
    if (connects) await connectLastDevice()
  } catch (error) {
    appLogger.error('last machine not restored', error)
  }
}

export async function connectLastDevice(): Promise<void> {
  const { machine } = services.deviceManager
  if (machine && !machine.driver) await services.deviceManager.reconnectAgain(machine, 'connectLastDevice')
}
