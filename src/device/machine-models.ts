import { remoteDeviceConfigKey } from '@/app/cloud/on-sale-devices'
import type { Newcomer } from '@/extension-framework'
import type { DeviceConfigCard } from './types'

interface OnSaleDevice {
  code?: string
  status?: string
  sno?: number
}

function readOnSaleDevices(): OnSaleDevice[] {
  try {
    const list: unknown = JSON.parse(localStorage.getItem(remoteDeviceConfigKey) ?? '')
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}

/** The models that can be chosen, in the order of the shop; without its list, all whose packages are here. */
export function listMachineModels(
  cards: Record<string, DeviceConfigCard>,
  onSale = readOnSaleDevices(),
): DeviceConfigCard[] {
  return (
    (onSale.length ? onSale : (Object.values(cards) as OnSaleDevice[]))
      // Two models may be sold as one: only one of them has a card that can be chosen.
      .filter(({ code = '', status }) => status === 'enabled' && code in cards && cards[code].status !== 'disabled')
      .sort((a, b) => (a.sno ?? 0) - (b.sno ?? 0))
      .map(({ code }) => cards[code!])
  )
}

/** What is special when a new machine of a model is led onto the home network. */
export const newcomerOf = ({ traits }: DeviceConfigCard): Newcomer => traits?.newcomer || {}

/** A model as it is shown where one is chosen. */
export const tileOf = ({ id = '', name = '', devicePic }: DeviceConfigCard) => ({ id, name, picture: devicePic })
