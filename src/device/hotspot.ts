import { protectedStorage } from '@/app/files/protected-storage'
import { services } from '@/app/services'
import { newcomerOf } from './machine-models'
import type { DeviceConfigCard } from './types'

/** Every machine's address in its own network. */
export const HOTSPOT_DEVICE_IP = '192.168.40.1'

/** The network of a machine; its first word names the model. */
export const HOTSPOT_SSID_PATTERN = /^Quorvel_(.*?)_/
/** The networks whose machines can be connected. */
export const HOTSPOT_SSID_V2_PATTERN = /^Quorvel_(.*?)_v2_/

const PASSWORDS_NAME = 'HOTSPOT_PASSWORD_MAP'
const COUNT_KEY = 'hotSpotData'

/** Id of the model whose machines put this word into the names of their networks; empty for none. */
export function modelOfWord(word: string | undefined): string {
  const cards = Object.values(services.extManager.deviceConnectList)
  return (word && cards.findLast(({ name, status }) => name === word && status !== 'disabled')?.id) || ''
}

/** Whether a machine of this model has opened the network: the first two words of the name tell it. */
export function isHotspotOf(card: DeviceConfigCard, ssid: string): boolean {
  const start = (name = '') => name.split('_', 2).join('_')
  return [card.deviceWifi, newcomerOf(card).otherWifi].some((name) => !!name && start(name) === start(ssid))
}

/** The last known passwords, by the names of the networks. */
export const hotspotPasswords = {
  read: async (): Promise<Record<string, string>> => (await protectedStorage.get(PASSWORDS_NAME)) ?? {},
  save: async (ssid: string, password: string): Promise<void> =>
    protectedStorage.set(PASSWORDS_NAME, { ...(await hotspotPasswords.read()), [ssid]: password }),
}

/** How often a machine was reached through its own network. */
export function countHotspotConnection(): void {
  const { x = 0 } = JSON.parse(localStorage.getItem(COUNT_KEY) ?? '{}')
  localStorage.setItem(COUNT_KEY, JSON.stringify({ x: x + 1 }))
}
