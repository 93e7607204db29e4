import { reactive } from 'vue'

export interface NotifyCard {
  /** Pixels, as the card was first drawn. */
  width: number
  height: number
  /** The upper edge while it is the newest. */
  top: number
}

interface CardPlace {
  top: number
  scaleX: number
  scaleY: number
  zIndex: number
  isVisible: boolean
}

const SHRINK = 0.95
const PEEK = 6
const VISIBLE = 3
const Z_INDEX = 3000

/** Place of a card behind the newest one: smaller with every level, its lower edge looking out. */
export function cardPlace(cards: readonly NotifyCard[], level: number): CardPlace {
  const [newest] = cards
  const { width, height } = cards[level]
  const share = SHRINK ** level
  const shownHeight = newest.height * share
  return {
    top: newest.top + newest.height + PEEK * level - shownHeight,
    scaleX: (newest.width * share) / (width || 1),
    scaleY: shownHeight / (height || 1),
    zIndex: Z_INDEX - level,
    isVisible: level < VISIBLE,
  }
}

/** All cards of the page, the newest first. */
export const notifyCards = reactive<NotifyCard[]>([])
