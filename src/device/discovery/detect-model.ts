import { CONNECT_TYPE, type ConnectType } from '@/common/enums'
import type { DiscoveredDevice, ExtensionEntry } from '../types'

/** Identity of a machine, as it tells it when it is asked. */
export interface ProbeResult {
  ip: string
  version: string
  name: string | number
  mac: string | number
  snCode: string | number
}

/** The first machines number their firmware in a way of their own. */
const FIRST_FIRMWARE = /v1\.\d+.\d+ b\d+/i
const FIRST_MODEL = '30'

/** A firmware version holds its model's number in second place. */
export function detectModel(table: readonly ExtensionEntry[], version: unknown): ExtensionEntry | undefined {
  if (typeof version !== 'string') return undefined
  const number = FIRST_FIRMWARE.test(version) ? FIRST_MODEL : version.match(/\d+/g)?.[1]
  return table.find(({ versionId }) => versionId === number)
}

/** The record of a machine in a network. */
export function describeMachine(
  model: ExtensionEntry,
  machine: Partial<ProbeResult> & { ip: string; version: string },
  type: ConnectType = CONNECT_TYPE.WIFI,
): DiscoveredDevice {
  const { ip, version, name, mac, snCode } = machine
  return {
    ...model,
    id: ip,
    ip,
    connectIdentity: ip,
    name: String(name ?? ''),
    product: model.extId,
    type,
    version,
    ...(mac !== undefined && { mac, snCode: String(snCode ?? '') }),
  }
}
