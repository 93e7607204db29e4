/*
 * Describes the machine for its panel: the label of the start button, the values to show, the
 * controls, and the troubles that can be caused. It holds no state; its functions read the machine
 * at each call and pass changes on to it.
 */
import type { MachinePanel } from '../panel/machine-panel'
import type { Controls } from '../panel/controls'
import type { VrMachine } from './vr-machine'

const millimetres = (place: number) => `${place.toFixed(1)} mm`

export function vrPanel(machine: VrMachine, troubles: Controls): MachinePanel {
  const { hasPedal, powers } = machine.model
  // The pair has infrared first: [2, 10] shows as 10 W blue and 2 W infrared.
  const [infrared, blue] = powers
  return {
    start() {
      if (machine.activity === 'heating') return { label: 'Start', isEnabled: false }
      if (machine.activity !== 'framing') return undefined
      return { label: machine.hasJob ? 'Start the job' : 'Stop framing', isEnabled: true }
    },
    // Spreading 0, null or undefined adds no row, so the extender is missing while the platform
    // stands at 0.
    values: () => ({
      'Blue laser': `${blue} W`,
      'Infrared laser': `${infrared} W`,
      'Head height': machine.isHomed ? millimetres(machine.height.place) : 'not homed',
      ...(machine.platform.place && { Extender: millimetres(machine.platform.place) }),
      ...(machine.frame?.platformSpeed && { 'Platform speed': `${machine.frame.platformSpeed} mm/s` }),
    }),
    controls: {
      ...(hasPedal && { pedal: { label: 'Pedal', press: () => machine.pressPedal() } }),
      key: { label: 'Key lock', get: () => machine.hasKey, set: (isIn) => machine.turnKey(isIn) },
      lid: { label: 'Lid closed', get: () => !machine.isLidOpen, set: (isClosed) => machine.moveLid(!isClosed) },
      thickness: {
        label: 'Thickness',
        unit: 'mm',
        // In NORMAL mode the beam is sharp on the bed at 23.5 plus this, so 3 mm asks for a head
        // at 26.5.
        get: () => machine.thickness,
        set: (thickness) => {
          machine.thickness = thickness
        },
      },
      purifier: { label: 'Purifier', get: () => machine.hasPurifier, set: (isIn) => machine.plugPurifier(isIn) },
    },
    troubles: {
      moved: { label: 'Machine moved', press: () => machine.push() },
      flame: { label: 'Flame seen', press: () => machine.seeFlame() },
      'height-told': {
        label: 'Tells its height',
        // When it is off, the HTTP interface refuses "has_homed" and "coord", while "goTo" still
        // works.
        get: () => machine.tellsHeight,
        set: (isTold) => {
          machine.tellsHeight = isTold
        },
      },
      ...troubles,
    },
  }
}
