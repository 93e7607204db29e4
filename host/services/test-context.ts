import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { HostContext } from '../bridge/service'
import { MachineAddresses } from '../paths/machine-addresses'
import { PathResolver } from '../paths/path-resolver'

interface SentEvent {
  service: string
  eventName: string
  data: any
}

let blockCount = 0

/**
 * A block of loopback addresses, 127.a.b, that no other test uses: neither the last ones of this process, nor those of
 * the processes beside it. Hosts take higher ones.
 */
export function takeTestBlock() {
  const number = 4096 + (process.pid % 7000) * 8 + (blockCount++ % 8)
  return `127.${number >> 8}.${number & 255}`
}

/** A host's context with folders and a block of addresses of its own, which notes every event. */
export function createTestContext(values: Record<string, unknown> = {}) {
  const root = mkdtempSync(join(tmpdir(), 'lathmere-host-'))
  const folders = { root, temp: join(root, 'temporary'), main: join(root, 'main'), fonts: [] }
  const paths = new PathResolver(folders)
  const settings: Record<string, unknown> = { searchNetwork: false, ...values }
  const block = takeTestBlock()
  const machines = new MachineAddresses(`${block}.1`)
  const events: SentEvent[] = []
  const waiting = new Set<() => void>()

  const context: HostContext = {
    folders,
    ownAddress: `${block}.1`,
    resolvePath: (path, purpose) => paths.resolve(path, purpose),
    pagePath: (path) => path,
    machineAddress: (ip, port) => machines.find(ip, port),
    redirectMachine: (ip, target) => machines.redirect(ip, target),
    emit(service, eventName, data) {
      events.push({ service, eventName, data })
      waiting.forEach((check) => check())
    },
    isPageOpen: async () => false,
    log: () => undefined,
    settings: {
      get: (key, fallback) => (key in settings ? settings[key] : fallback) as typeof fallback,
      set: (key, value) => {
        settings[key] = value
      },
    },
  }

  /** Waits for an event that passes the test; one that has come already counts. */
  const event = (eventName: string, test: (data: any) => boolean = () => true) =>
    new Promise<any>((resolve) => {
      const check = () => {
        const found = events.find((each) => each.eventName === eventName && test(each.data))
        if (!found) return
        waiting.delete(check)
        resolve(found.data)
      }
      waiting.add(check)
      check()
    })

  return { context, block, events, event, remove: () => rmSync(root, { recursive: true, force: true, maxRetries: 5 }) }
}
