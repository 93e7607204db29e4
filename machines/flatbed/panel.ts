/*
 * Describes the panel through which a person acts on the simulated machine: what it shows, what
 * can be set and which troubles can be caused. Values are read through functions, so changes that
 * came over the links appear as well. Entries about the blade, older firmware, frames and sleep
 * exist just for a model with a blade.
 */
import type { MachinePanel } from '../panel/machine-panel'
import type { Controls } from '../panel/controls'
import type { FlatbedMachine } from './flatbed-machine'

/**
 * The keys must also exist in `PIECES`, where the machine looks up the outlines.
 */
const LOADS = { tags: 'Three tags', cylinder: 'A cylinder', sheet: 'A whole sheet' }

export function flatbedPanel(machine: FlatbedMachine, troubles: Controls): MachinePanel {
  const { model } = machine
  return {
    faults: model.faults,
    pieces: () => machine.pieces,
    values: () => ({
      ...(machine.load === 'cylinder' && { Cylinder: '50 mm across' }),
      Laser: `${model.watts} W`,
      ...(model.blade && { Tool: machine.hasBlade ? 'Blade' : 'Laser', 'Base of the blade': `${machine.bladeBase}` }),
    }),
    controls: {
      load: {
        label: 'On the bed',
        options: LOADS,
        get: () => machine.load,
        // Laying something in also resets the height, to 6 mm for a cylinder on NL1 and 3 mm for a
        // sheet, so a height set by hand is lost.
        set: (load) => machine.lay(load),
      },
      thickness: {
        label: 'Its height',
        unit: 'mm',
        get: () => machine.thickness,
        set: (thickness) => {
          // Shifts the sharp place of the Z axis: on NL1, 3 mm gives 17 - 3 = 14.
          machine.thickness = thickness
        },
      },
      lid: { label: 'Lid closed', get: () => !machine.isLidOpen, set: (isClosed) => machine.moveLid(!isClosed) },
    },
    troubles: {
      measuring: {
        label: 'Measuring works',
        get: () => machine.canMeasure,
        set: (can) => {
          machine.canMeasure = can
        },
      },
      ...(model.blade && {
        older: {
          label: 'Older firmware',
          get: () => machine.isOlder,
          set: (isOlder) => {
            machine.isOlder = isOlder
          },
        },
        frames: {
          label: 'Frames wait for the button',
          get: () => machine.holdsFrames,
          set: (holds) => {
            machine.holdsFrames = holds
          },
        },
        sleep: { label: 'Fall asleep', press: () => machine.fallAsleep(), isEnabled: () => machine.state === 'idle' },
      }),
      ...troubles,
    },
  }
}
