import { PROCESSING_MODE, PROCESSING_TYPE } from '@/common/enums'
import { toolPicture } from '@/extension-framework'

const HEADS = [
  { type: PROCESSING_TYPE.KNIFE_CUTTING, label: 'device.nl2.passive_knife_head', picture: toolPicture('passiveCut') },
  {
    type: PROCESSING_TYPE.ACTIVE_KNIFE_CUT,
    label: 'device.nl2.active_knife_head',
    picture: toolPicture('activeKnife'),
  },
  {
    type: PROCESSING_TYPE.ACTIVE_DISC_PRESS,
    label: 'device.nl2.active_disc_knife',
    picture: toolPicture('activeDiscKnife'),
  },
]
export type KnifeHead = (typeof HEADS)[number]

/** The one that is recommended for a material, where the user can choose between several. */
export const knifeHeadFor = (processingData: object | undefined, mode: string | undefined): KnifeHead | undefined =>
  mode === PROCESSING_MODE.KNIFE_COMBINE ? HEADS.find(({ type }) => type in (processingData ?? {})) : undefined
