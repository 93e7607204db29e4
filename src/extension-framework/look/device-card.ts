import type { Traits } from '../machine/traits'
import { drawMachine, type MachineLook } from './pictures'

export interface DeviceCardOptions extends MachineLook {
  readonly extId: string
  readonly traits: Traits
  /** Place in the list of machines. */
  readonly sno: number
  /** Name of the machine's own network; its last letters differ from machine to machine. */
  readonly deviceWifi: string
}

/** Names of the light's colours while a machine waits for its network. */
const WAITING_LIGHTS = {
  white: 'mobile.connect.pre_light_color_white',
  yellow: 'mobile.connect.pre_light_color_yellow',
  green: 'mobile.connect.pre_light_color_green',
  purple: 'mobile.connect.pre_light_color_purple',
}
/** Names of the light's colours once a machine has its network. */
const CONNECTED_LIGHTS = {
  white: 'mobile.connect.success_light_color_white',
  green: 'mobile.connect.success_light_color_green',
  purple: 'mobile.connect.success_light_color_purple',
  blue_white: 'mobile.connect.success_light_color_blue_white',
  blue: 'device.color.blue',
}
/** Colours of a machine's light: when it can be told a network, and when it has one. */
export type LightColors = readonly [waiting: keyof typeof WAITING_LIGHTS, connected: keyof typeof CONNECTED_LIGHTS]

/** What the application shows of a model before any machine of it is connected. */
export function deviceCard({ extId, sno, traits, deviceWifi, ...look }: DeviceCardOptions) {
  const [waiting, connected] = look.lights
  const cover = drawMachine(look)
  return {
    id: extId,
    name: look.label,
    code: extId,
    status: 'enabled',
    sno,
    deviceWifi,
    traits,
    cover,
    devicePic: cover,
    powerImg: drawMachine(look, 'beam'),
    /** The step that asks for the button, which is held until the light has the first colour. */
    setGif: drawMachine(look, 'button'),
    preLightColor: WAITING_LIGHTS[waiting],
    successLightColor: CONNECTED_LIGHTS[connected],
    connectImg: drawMachine(look, 'network'),
    noticeImg: drawMachine(look, 'success'),
  }
}
