import type { Controls } from '../panel/controls'
import type { MachinePanel } from '../panel/machine-panel'
import { ACTIVE_HEADS, type ActiveHead, PASSIVE_HEADS, type PassiveHead } from './carriage'
import type { Nl3Machine } from './nl3-machine'
import { type PartName, PARTS } from './parts'

const labels = (choices: Record<string, { label: string }>) =>
  Object.fromEntries(Object.entries(choices).map(([name, { label }]) => [name, label]))

export const nl3Panel = (machine: Nl3Machine, troubles: Controls): MachinePanel => ({
  values: () => ({ ...(machine.isMarking && { Button: 'marks places' }) }),
  controls: {
    active: {
      ...{ label: 'Active head', options: labels(ACTIVE_HEADS) },
      get: () => machine.active,
      set: (head: ActiveHead) => machine.fit({ active: head }),
    },
    passive: {
      ...{ label: 'Passive head', options: labels(PASSIVE_HEADS) },
      get: () => machine.passive,
      set: (head: PassiveHead) => machine.fit({ passive: head }),
    },
    lock: { label: 'Head locked', get: () => machine.isLocked, set: (isLocked) => machine.lockHead(isLocked) },
    thickness: {
      ...{ label: 'Thickness of the material', unit: 'mm' },
      get: () => machine.thickness,
      set: (thickness) => (machine.thickness = thickness),
    },
    ...Object.fromEntries(
      (Object.keys(PARTS) as PartName[]).map((name) => [
        name,
        {
          label: PARTS[name].label,
          get: () => machine.parts[name],
          set: (isOn: boolean) => machine.setPart(name, isOn),
        },
      ]),
    ),
  },
  troubles,
})
