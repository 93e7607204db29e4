import { reactive } from 'vue'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import type { DiscoveredDevice } from '../../types'
import { isCancellation, needsConsent, useMachine } from './use-machine'

/** Machines at this computer's ports. `onEnd` hears how an attempt ended; nothing, when the user gave up. */
export function useCable(onEnd: (outcome?: 'success' | 'failure') => void) {
  const { deviceManager, deviceService } = services
  const state = reactive({ devices: [] as DiscoveredDevice[], isSearching: false, isConnecting: false })
  let picked: DiscoveredDevice | undefined

  async function search(): Promise<void> {
    if (state.isSearching) return
    state.isSearching = true
    try {
      // A port in use must not be opened a second time: its machine stays in the list as it is.
      const used = deviceManager.machines.flatMap(({ driver: connected, info: { connectIdentity } }) =>
        connected && connectIdentity ? [connectIdentity] : [],
      )
      const kept = state.devices.filter(({ id }) => used.includes(id))
      state.devices = [...kept, ...(await deviceService.usbList(used))]
    } catch (error) {
      appLogger.warn('ports not searched', error)
    } finally {
      state.isSearching = false
    }
  }

  async function connect(device = picked): Promise<void> {
    if (!device || state.isConnecting) return
    picked = device
    const identity = device.connectIdentity ?? device.port ?? device.id
    const connected = deviceManager.getConnectDevice(identity)
    if (needsConsent(device.product) && !(await deviceManager.confirmSwitch('extId'))) return
    state.isConnecting = true
    let outcome: Parameters<typeof onEnd>[0]
    try {
      const record = { ...device, connectIdentity: identity }
      await useMachine(record, connected, { closesLast: true })
      outcome = 'success'
    } catch (error) {
      appLogger.warn('not connected', identity, error)
      if (!isCancellation(error)) outcome = 'failure'
    }
    state.isConnecting = false
    onEnd(outcome)
  }

  /** A search leaves the ports open, and nobody else could use them. */
  function release(): void {
    for (const { id } of state.devices) if (!deviceManager.getConnectDevice(id)) deviceService.closeConnect(id)
  }

  return { state, search, connect, release }
}

export type Cable = ReturnType<typeof useCable>
