import { SIMULATION_PORTS } from '@/common/simulation'
import type { HostContext } from '../bridge/service'

type Addresses = Pick<HostContext, 'ownAddress' | 'machineAddress'>

/** Description that a simulated machine gives of itself. */
export interface SimulatedMachine {
  address: string
  serialNumber: string
  state: string
  hotspot: { name: string; hasPassword: boolean; isOpen: boolean }
  bed: { width: number; height: number }
  /** Area that the last job has marked (mm). */
  lastJob: { x: number; y: number; width: number; height: number } | null
  /** Its page has one named "material" where users can say what lies on the bed. */
  controls: { id: string; value?: unknown }[]
}

/** One of each model has room, and some more. */
const LAST_ADDRESS = 20

/** Asks the first addresses of this run's block; where no machine is, the connection is refused at once. */
export async function findSimulatedMachines(context: Addresses): Promise<SimulatedMachine[]> {
  const addresses = Array.from({ length: LAST_ADDRESS - 1 }, (_, index) =>
    context.ownAddress.replace(/\d+$/, String(index + 2)),
  )
  const found = await Promise.all(
    addresses.map((address) =>
      askPanel(context, address, 'state').then(
        (reply) => reply.json() as any,
        () => null,
      ),
    ),
  )
  return found.filter((machine) => machine?.serialNumber)
}

export async function askPanel(
  { machineAddress }: Addresses,
  address: string,
  path: string,
  body?: unknown,
  limit = 2000,
): Promise<Response> {
  const { host, port } = machineAddress(address, SIMULATION_PORTS.panel)
  const reply = await fetch(`http://${host}:${port}/${path}`, {
    method: body ? 'POST' : 'GET',
    body: body ? JSON.stringify(body) : undefined,
    signal: AbortSignal.timeout(limit),
  })
  if (!reply.ok) throw new Error(`The simulated machine answered ${reply.status}`)
  return reply
}
