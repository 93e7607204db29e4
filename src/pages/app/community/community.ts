import { ref, shallowRef, triggerRef } from 'vue'
import { getDomain } from '@/app/cloud/domains'
import { cloudRequest, userHeaders } from '@/app/cloud/requests'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'

/** A project that somebody has shared. */
export interface SharedCase {
  id: number
  title: string
  /** The kind, a part of its web address. */
  type: string
  author: string
  picture: string
  /** The project's file. */
  url: string
  isLiked: boolean
  likes: number
  authorPicture: string
  /** The model that it was made for. */
  model: string
  /** Whether it is to be bought first. */
  isForSale: boolean
  /** Label that tells how it is sold, bought or not. */
  badge?: { text: string; look: 'discount' | 'exclusive' | 'new' | 'plain' }
  price?: number
  /** The price before a discount. */
  regularPrice?: number
}

export interface CaseBlock {
  id: number
  title: string
  /** Address of a page with more of them. */
  moreLink: string
  cases: SharedCase[]
}

const CACHE = 'store_recommends_info_key'
const MOST = 10

const communityAddress = () => `${getDomain().domain.url}/community`

function readCache(): CaseBlock[] {
  try {
    return JSON.parse(localStorage.getItem(CACHE) ?? '[]')
  } catch {
    return []
  }
}

/** Cases that the community recommends for the user's machines; at first those of the last time. */
export const recommended = shallowRef<CaseBlock[]>(readCache())

/** Whether the first answer is still on its way. */
export const isFirstLoad = ref(false)

/** How many likes the community was told. */
let likesTold = 0

/** Asks for the recommended cases anew; without an answer the last ones stay. */
export async function refreshRecommended(): Promise<void> {
  if (!getDomain().domain.url || !navigator.onLine) return
  isFirstLoad.value = !recommended.value.length
  const devices = services.deviceManager.getConnectedProductId().join()
  const likesBefore = likesTold
  try {
    const blocks: any[] = await cloudRequest({
      url: `${communityAddress()}/v2/lmr/blocks`,
      params: { category: 'lmr_home', devices },
      headers: userHeaders(),
    })
    // An answer that was asked for before a like may lack it.
    if (likesTold !== likesBefore) return await refreshRecommended()
    recommended.value = blocks.map(({ id, title, moreLink, items }) => ({
      id,
      title,
      moreLink,
      cases: items.slice(0, MOST).map(toCase),
    }))
    localStorage.setItem(CACHE, JSON.stringify(recommended.value))
  } catch (error) {
    appLogger.warn('recommended projects', String(error))
  } finally {
    isFirstLoad.value = false
  }
}

const BADGE_LOOKS = { 'Best Seller': 'exclusive', Exclusive: 'exclusive', New: 'new' } as const

function readSale({ forSale, hasDiscount, discount, sellTag, origPrice }: any): Partial<SharedCase> {
  if (!forSale) return {}
  const tag = sellTag?.toUpperCase()
  const look = BADGE_LOOKS[sellTag as keyof typeof BADGE_LOOKS] ?? 'plain'
  const badge = tag && tag !== 'BUNDLE' ? { text: tag, look } : undefined
  return {
    badge: hasDiscount ? { text: `${discount?.discountPercent}% OFF`, look: 'discount' } : badge,
    price: discount?.disPrice || origPrice,
    regularPrice: discount?.disPrice ? origPrice : undefined,
  }
}

const toCase = (item: any): SharedCase => ({
  id: item.id,
  title: item.title,
  type: item.type,
  author: item.createdByName,
  authorPicture: item.createdByHeadpic ?? '',
  model: item.deviceName ?? '',
  picture: item.extra?.blockCover || item.cover,
  url: item.lmrFiles?.[0]?.url ?? '',
  isLiked: !!item.userAction?.like,
  likes: item.actionSum?.like ?? 0,
  isForSale: !!item.forSale && !item.hasRight,
  ...readSale(item),
})

/** A case may stand in several blocks, and in a list that came while the community was told. */
function showLike(caseId: number, isLiked: boolean) {
  for (const shown of recommended.value.flatMap(({ cases }) => cases)) {
    if (shown.id !== caseId || shown.isLiked === isLiked) continue
    shown.isLiked = isLiked
    shown.likes += isLiked ? 1 : -1
  }
  triggerRef(recommended)
}

/** Likes a case or takes it back; answers whether the community knows. */
export async function sendLike({ id, isLiked }: SharedCase): Promise<boolean> {
  try {
    const data = { objectType: 'making', objectId: id, revoke: isLiked }
    await cloudRequest({
      method: 'post',
      url: `${communityAddress()}/v1/web/action/like`,
      data,
      headers: userHeaders(),
    })
    likesTold++
    showLike(id, !isLiked)
    return true
  } catch (error) {
    appLogger.warn('not liked', String(error))
    return false
  }
}

const addCampaign = (address: string, medium: string) =>
  `${address}${address.includes('?') ? '&' : '?'}utm_source=lmr&utm_medium=${medium}`

export const caseAddress = ({ type, id }: SharedCase): string =>
  addCampaign(`${getDomain().domain.projects}/${type}/${id}`, 'case')
export const moreAddress = ({ id, moreLink }: CaseBlock): string =>
  addCampaign(moreLink || `${getDomain().domain.projects}/column/${id}`, 'moreClick')
