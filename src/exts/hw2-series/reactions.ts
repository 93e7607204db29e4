import { followBed, renewBedPhoto, type Reactions } from '@lathmere/framework'
import type { Hw2 } from './info'

export const REACTIONS: Reactions<Hw2> = {
  connected: ({ driver }) => driver?.greet(),
  chosen: renewBedPhoto,
  pageChanged: followBed,
}
