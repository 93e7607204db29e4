import { services } from '@/app/services'
import { NativeApi } from '@/app/services/native-api'
import { instanceIdOf, isOccupied, type Machine } from '@/extension-framework'
import { messageOf, type ConnectRecord } from '../../device-connections'

/** The user has given up, or declined a question: no failure to report. */
export const isCancellation = (reason: unknown): boolean => messageOf(reason).includes('cancel')

async function requireNetPermission(): Promise<void> {
  if (!(await NativeApi.requestNetPermission())) throw new Error('没有本地网络权限')
}

/** Another model than the current one needs the user's consent first. */
export const needsConsent = (product: string): boolean =>
  !!services.deviceManager.machine && services.deviceManager.extId !== product

/** Machines of one model often have one name: then their addresses tell them apart. */
export const hasTwin = (device: Named, found: readonly Named[]): boolean =>
  found.filter(({ product, name }) => product === device.product && name === device.name).length > 1

type Named = { product: string; name: string }

/**
 * Connects a machine, unless it is connected, and makes it the current one. The user has agreed to another model before.
 * What fails leaves no connection behind.
 */
export async function useMachine(
  record: ConnectRecord,
  connected: Machine | undefined,
  { closesLast }: { closesLast: boolean },
): Promise<void> {
  const { deviceManager } = services
  const previous = deviceManager.machine
  await requireNetPermission()
  const machine = connected ?? (await deviceManager.connect({ ...record, from: 'connect' }))
  try {
    await deviceManager.choose(machine)
  } catch (error) {
    if (!connected && !isOccupied(machine)) deviceManager.closeConnect(instanceIdOf(machine))
    throw error
  }
  // A machine that works is kept: on a cable its job would end, elsewhere nobody here could stop it any more.
  if (closesLast && previous && previous !== machine && !deviceManager.mayBeAtWork(previous))
    deviceManager.closeConnect(instanceIdOf(previous))
}
