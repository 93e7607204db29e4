import { createHash } from 'node:crypto'
import { ACCESSORY_BOARDS, ACCESSORY_FIRMWARE_NAMES, accessoryAddress } from '@/common/accessory-boards'
import { compareVersion } from '@/common/versions'
import { MODELS } from '../models'
import { pictureOf } from './accessory-pictures'
import { Refusal, type Routes } from './routes'

interface Offer {
  version: string
  /** Name of the file that is downloaded. */
  name: string
  bytes: Uint8Array
  /** Other files that are downloaded with it. */
  more?: { name: string; bytes: Uint8Array }[]
  description?: { en: string; zh: string }
  /** 0 as the user likes, 1 required, 2 silent. */
  advice?: 0 | 1 | 2
  extra?: Record<string, unknown>
}

/** The accessories that have a name, and how a phone speaks with each. */
const ACCESSORIES = ACCESSORY_BOARDS.filter(({ key }) => ACCESSORY_FIRMWARE_NAMES[key]).map((board, index) => {
  const name = ACCESSORY_FIRMWARE_NAMES[board.key]
  const [deviceID, type, subType] = accessoryAddress(board)
  const info = { contentId: board.key, name, picture: pictureOf(board.key), deviceID, type, subType, snCmd: 'M304' }
  return { id: index + 1, name, code: board.key, status: 'enabled', extra: { info } }
})

/** Says that an accessory's firmware is the newest. To those who ask for anything else it would be a failure. */
const NOTHING_NEWER = 10_000

/** Newer versions of the application, its extensions and the machines' firmware; at first there are none. */
export class Contents {
  private readonly offers = new Map<string, Offer>()

  constructor(private readonly baseUrl: () => string) {}

  offer(contentId: string, offer: Offer) {
    this.offers.set(contentId, offer)
  }

  readonly routes: Routes = {
    'POST /efficacy/v1/package/version/latest': ({ body: { contentId: id, contentVersion } }) => {
      const found = this.packageOf(id, contentVersion)
      if (!found && ACCESSORIES.some(({ code }) => code === id))
        throw new Refusal(NOTHING_NEWER, 'There is nothing newer')
      return found ?? { id, version: contentVersion ?? '', contents: [] }
    },
    'POST /efficacy/v1/packages/version/latest': ({ body }) =>
      (body.packages ?? [])
        .map((each: any) => this.packageOf(each.contentId ?? each.id, each.contentVersion))
        .filter(Boolean),
    'GET /efficacy/v1/data/type/quorvel_onsale_devices/items': () =>
      Object.keys(MODELS).map((code, index) => ({
        id: index + 1,
        name: `Quorvel ${code}`,
        code,
        status: 'enabled',
        sno: index + 1,
      })),
    'GET /efficacy/v1/data/type/quorvel_onsale_accessory/items': () => ACCESSORIES,
    'GET /contents/*/*': ({ path: [contentId, name], response }) => {
      const file = filesOf(this.offers.get(contentId)).find((file) => file.name === name)
      if (!file) throw new Refusal(404, 'There is no such file')
      response.writeHead(200, { 'Content-Length': file.bytes.length, 'Content-Type': 'application/octet-stream' })
      response.end(file.bytes)
    },
  }

  private packageOf(id: string, current = '0') {
    const offer = this.offers.get(id)
    if (!offer || compareVersion(offer.version, current) < 1) return null
    const { version, description = { en: '', zh: '' }, advice = 0, extra = {} } = offer
    const contents = filesOf(offer).map(({ name, bytes }) => ({
      name,
      url: `${this.baseUrl()}/contents/${encodeURIComponent(id)}/${encodeURIComponent(name)}`,
      md5: createHash('md5').update(bytes).digest('hex'),
      fileSize: bytes.length,
    }))
    return { id, version, advice, description, extra, contents }
  }
}

const filesOf = (offer?: Offer) => (offer ? [offer, ...(offer.more ?? [])] : [])
