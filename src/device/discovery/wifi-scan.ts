import PQueue from 'p-queue'
import { appLogger } from '@/app/log/app-logger'
import type { FoundMachine } from '@/app/services/discovery'

/** Machines on a USB network adapter: no search over the air may offer them. */
export const USB_NETWORK_IPS = ['201.234.3.1', '201.234.4.1']

const PROBES_AT_ONCE = 50
const FIRST_PROBED = 99

export interface FoundAddress {
  ip: string
  name?: string | number
  version?: string
}

/** The native search for machines. */
interface NativeSearch {
  ip(): Promise<string | string[]>
  list(): Promise<void>
  dispose(): unknown
  on(name: 'receiver', listener: (machine: FoundMachine) => void): unknown
  off(name: 'receiver', listener: (machine: FoundMachine) => void): unknown
}

type Probe = (ip: string, signal: AbortSignal) => Promise<FoundAddress | null>

/** All other addresses of the phone's networks. Routers give out the higher ones first, so the search begins there. */
export function sameGatewayIps(own: readonly string[], known: readonly string[] = []): string[] {
  const addresses = new Set(
    own.flatMap((address) =>
      Array.from({ length: 254 }, (_, index) => address.replace(/\d+$/, String(index + 1))).filter(
        (ip) => ip !== address && !known.includes(ip) && !USB_NETWORK_IPS.includes(ip),
      ),
    ),
  )
  const list = [...addresses]
  return list.length > FIRST_PROBED + 1 ? [...list.slice(FIRST_PROBED), ...list.slice(0, FIRST_PROBED)] : list
}

/** Finds machines in the phone's networks, by their own answers and by asking every address. One search at a time. */
export class WifiScan {
  private current: { queue: PQueue; controller: AbortController } | undefined

  constructor(
    private readonly native: NativeSearch,
    private readonly probe: Probe,
  ) {}

  /** Resolves when every address was asked, or when the search is stopped. */
  async run(onFound: (machine: FoundAddress) => void): Promise<void> {
    this.stop()
    const { native, probe } = this
    const queue = new PQueue({ concurrency: PROBES_AT_ONCE })
    const controller = new AbortController()
    const { signal } = controller
    this.current = { queue, controller }

    const answered = new Set<string>()
    const reported = new Set<string>()
    const report = (machine: FoundAddress | null) => {
      if (!machine || signal.aborted || reported.has(machine.ip)) return
      reported.add(machine.ip)
      onFound(machine)
    }
    const askAddress = (ip: string) => void queue.add(async () => report(await probe(ip, signal)))
    const onAnswer = ({ ip, name, version }: FoundMachine) => {
      appLogger.debug('UDP===> receiver', ip, version)
      if (!ip || signal.aborted || USB_NETWORK_IPS.includes(ip)) return
      answered.add(ip)
      if (version) report({ ip, name, version })
      else if (!reported.has(ip)) askAddress(ip)
    }

    native.on('receiver', onAnswer)
    try {
      const own = [await native.ip()].flat()
      if (signal.aborted) return
      void queue.add(() => native.list().catch((error: unknown) => appLogger.warn('no native search', error)))
      const addresses = sameGatewayIps(own, [...answered])
      appLogger.info('=> sameGatewayIps', addresses.length)
      addresses.forEach(askAddress)
      await queue.onIdle()
      appLogger.info('=> 队列执行完成')
    } finally {
      native.off('receiver', onAnswer)
      if (this.current?.queue === queue) this.stop()
    }
  }

  stop(): void {
    if (!this.current) return
    const { queue, controller } = this.current
    this.current = undefined
    queue.clear()
    controller.abort()
    this.native.dispose()
  }
}
