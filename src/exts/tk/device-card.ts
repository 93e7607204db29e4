import type { Traits } from '@lathmere/framework'
import { drawMachine, type PictureOptions, type PictureScene } from './pictures'

export interface DeviceCardOptions extends Omit<PictureOptions, 'scene'> {
  extId: string
  traits: Traits
  /** Place in the list of machines. */
  sno: number
  /** Name of the machine's own network; its last letters differ from machine to machine. */
  deviceWifi: string
}

/** What the application shows of a model before any machine of it is connected. */
export function deviceCard({ extId, sno, traits, deviceWifi, ...look }: DeviceCardOptions) {
  const picture = (scene?: PictureScene) => drawMachine({ ...look, scene })
  return {
    id: extId,
    name: extId,
    code: extId,
    status: 'enabled',
    sno,
    deviceWifi,
    traits,
    cover: picture(),
    devicePic: picture(),
    powerImg: picture('ready'),
    /** The step that asks for the button; its light changes from the first to the second colour. */
    setGif: picture('button'),
    preLightColor: 'mobile.connect.pre_light_color_white',
    successLightColor: 'mobile.connect.success_light_color_green',
    connectImg: picture('network'),
    noticeImg: picture('success'),
  }
}
