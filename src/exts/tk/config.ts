import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE, ROTATE_MODE } from '@lathmere/common'
import type { AppContext, ExtensionConfig, SpeedLimit } from '@lathmere/framework'
import { LASER_POWER } from './constants'
import { HTTP_API } from './http-api'
import { SERIAL_API } from './serial-api'
import { TK_ERRORS } from './status'
import type { TkModel } from './model'
import { drawMachine } from './pictures'

export type TkConfig = ExtensionConfig & Omit<TkModel, 'offer'>

const speeds = (type: string, max: number, more: Partial<SpeedLimit> = {}): SpeedLimit => ({
  type,
  power: [],
  min: 1,
  max,
  defaultValue: 1,
  ...more,
})

const ON_PLANE = [
  speeds(TYPE.VECTOR_ENGRAVING, 80),
  speeds(TYPE.FILL_VECTOR_ENGRAVING, 180),
  speeds(TYPE.VECTOR_CUTTING, 20),
  speeds(TYPE.VECTOR_CUTTING, 60, { power: [LASER_POWER.FORTY] }),
  speeds(TYPE.BITMAP_ENGRAVING, 180),
]
const ON_CYLINDER = Object.values(ROTATE_MODE).flatMap((attachment) => [
  speeds(TYPE.VECTOR_ENGRAVING, attachment === ROTATE_MODE.ROLLER ? 25 : 120, { [attachment]: true }),
  speeds(TYPE.FILL_VECTOR_ENGRAVING, 180, { [attachment]: true }),
  speeds(TYPE.BITMAP_ENGRAVING, 180, { [attachment]: true }),
])

const SUPPORT_PAGES = {
  /** How to get out of an alarm. */
  faqUrl: 'troubleshooting',
  laserFaq: 'laser-module',
  material: 'parameters',
  guide: 'guide',
  updateLog: 'release-notes',
}

/** Pages about a model on the maker's site; there are none without a site. */
function supportUrls(appContext: AppContext, id: string): Record<string, string> {
  const site: string | undefined = appContext.utils.getDomain()?.domain.url
  if (!site) return {}
  const pages = Object.entries(SUPPORT_PAGES)
  return Object.fromEntries(pages.map(([name, page]) => [name, `${site}/pages/machines/${id.toLowerCase()}/${page}`]))
}

/** A model's own data with what all machines of the family have in common. */
export const tkConfig = (model: Omit<TkModel, 'offer'>, appContext: AppContext): TkConfig => ({
  // Around a cylinder a design has no lower edge.
  ignoreDirectionInCollision: { [MODE.LASER_CYLINDER]: ['bottom'] },
  // A lost machine has lost its job.
  cannotReconnect: true,
  canSwitchPower: true,
  defaultPower: LASER_POWER.TEN,
  deviceExceptions: TK_ERRORS,
  protocols: { network: HTTP_API, serial: SERIAL_API },
  deviceMetaData: {
    speed: { [MODE.LASER_PLANE]: ON_PLANE, [MODE.SUPER_LASER_PLANE]: ON_PLANE, [MODE.LASER_CYLINDER]: ON_CYLINDER },
  },
  modeMsgTip: {
    [MODE.LASER_CYLINDER]: {
      content: `device.${model.id === 'TK1' ? 'tk1' : 'tk2'}.cylinder_connected_placed_tip`,
      link: supportUrls(appContext, model.id).guide,
      linkText: 'device.common.learn_more',
    },
  },
  supportUrls: supportUrls(appContext, model.id),
  cover: drawMachine(model.look),
  readyImg: drawMachine({ ...model.look, scene: 'button' }),
  walkBorderReadyImg: drawMachine({ ...model.look, scene: 'ready' }),
  ...model,
})
