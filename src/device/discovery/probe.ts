import type { ProtocolEntry } from '@/common/protocol'
import { apiParserNext } from '@/app/http/api-parser'
import { appLogger } from '@/app/log/app-logger'
import type { ProbeResult } from './detect-model'

const PROBE_LIMIT_MS = 3000

const askSystem = (action: string, transformResult: (reply: any) => unknown) => ({
  url: '/system',
  params: { action },
  timeout: PROBE_LIMIT_MS,
  transformResult,
})

/** Questions that every machine answers, whatever its model. */
const HTTP_PROBE_API: ProtocolEntry[] = [
  {
    name: 'version',
    list: [
      askSystem('version', (reply) => reply?.version),
      askSystem('version_v2', (reply) => reply?.package_version ?? reply),
    ],
  },
  {
    name: 'info',
    list: [
      askSystem('get_dev_name', (reply) => reply?.name ?? reply),
      askSystem(
        'mac',
        (reply) => reply?.mac ?? (typeof reply === 'string' ? reply.replace(/^[\r\n]+|[\r\n]+$/g, '') : reply),
      ),
      askSystem('version_v2', (reply) => reply?.machine_type),
    ],
  },
]

const plainValue = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? value : '')

/** Asks whatever is at the address what machine it is; null when it is none. */
export async function probeMachine(ip: string, signal?: AbortSignal): Promise<ProbeResult | null> {
  try {
    const apis = apiParserNext(HTTP_PROBE_API, ip)
    const versions: unknown[] = await apis.version({ signal })
    const version = versions.find((answer) => typeof answer === 'string')
    if (!version) return null
    const [name, mac, snCode] = (await apis.info({ signal })).map(plainValue)
    return { ip, version, name, mac, snCode }
  } catch (error) {
    appLogger.warn('probe failed', ip, error)
    return null
  }
}
