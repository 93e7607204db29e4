import { Storage } from '@/app/files/storage'

const KEY = 'CONNECTED_DEVICES'
const INFO_KEY = 'LATEST_CONNECTED_DEVICE_INFO'

interface ConnectedItem {
  id?: string
  extId?: string
  product?: string
  productID?: string
  snCode?: string
}

interface History {
  items: ConnectedItem[]
  /** The `id` of the record that was added last. */
  identity?: string
}

/** History of the models that were connected here, one item for each. */
export const connectedHistory = {
  get data(): History {
    return Storage().get<History>(KEY, { items: [] }) ?? { items: [] }
  },

  get info(): Record<string, unknown> {
    return Storage().get(INFO_KEY, {}) ?? {}
  },

  get latest(): ConnectedItem | undefined {
    const { items, identity } = this.data
    return items.find(({ id }) => id === identity)
  },

  add(record: ConnectedItem, info: Record<string, unknown> = {}): ConnectedItem[] {
    const { items } = this.data
    const known = items.find(({ extId }) => extId === record.extId)
    if (known) Object.assign(known, record)
    else items.push(record)
    Storage().set(KEY, { items, identity: record.id })
    Storage().set(INFO_KEY, info)
    return items
  },

  clearData(): void {
    Storage().remove(KEY)
  },

  checkHasConnected(product: string): boolean {
    return this.data.items.some((item) => item.product === product)
  },
}
