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

const lightText = (stage: string, color: string) =>
  color === 'blue' ? 'device.color.blue' : `mobile.connect.${stage}_light_color_${color}`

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
    preLightColor: lightText('pre', waiting),
    successLightColor: lightText('success', connected),
    connectImg: drawMachine(look, 'network'),
    noticeImg: drawMachine(look, 'success'),
  }
}
