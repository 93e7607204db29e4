import { toFixedNumber } from '@/common/numbers'
import { sleep } from '@/common/timing'

/** Milliseconds between two readings of a head's place, and after which a head that still moves is given up. */
const READING_INTERVAL_MS = 300
const HEAD_REST_LIMIT_MS = 30_000
/** Distance within which a head stands still (mm): machines round what they tell. */
const STILL_WITHIN = 0.1

/** Waits until a head that was sent somewhere stands still, and answers its place; nothing when it doesn't. */
export async function awaitRest<Place extends object>(readPlace: () => Promise<Place>): Promise<Place | undefined> {
  const end = Date.now() + HEAD_REST_LIMIT_MS
  let before = await readPlace()
  while (Date.now() < end) {
    await sleep(READING_INTERVAL_MS)
    const place = await readPlace()
    if (isNear(place, before)) return place
    before = place
  }
  return undefined
}

/** Axes that a machine doesn't tell don't count. */
const isNear = (place: object, other: object): boolean =>
  Object.entries(place).every(
    ([axis, value]) => !(toFixedNumber(Math.abs(value - other[axis as never]), 3) > STILL_WITHIN),
  )
