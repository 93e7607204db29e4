import type { Controls } from '../panel/controls'
import type { MachinePanel } from '../panel/machine-panel'
import { vrPanel } from './panel'
import type { Attachment } from './vr3-family'
import { type Fault, FAULTS, type Vr3Machine } from './vr3-machine'

const ATTACHMENTS: Record<Attachment, string> = { roller: 'Roller', chuck: 'Chuck' }

export function vr3Panel(machine: Vr3Machine, doorTroubles: Controls): MachinePanel {
  const { controls: { pedal, key, lid, purifier } = {}, troubles, ...panel } = vrPanel(machine, doorTroubles)
  // Two of them watch the lid of an enclosure, in which nothing turns.
  const { lidSensors } = machine.model
  const each = <Key extends string>(names: Key[], control: (name: Key) => Controls[string]): Controls =>
    Object.fromEntries(names.map((name) => [name, control(name)]))
  const miss = (source: 'blue' | 'red', axis: 'x' | 'y'): Controls[string] => ({
    label: `${source === 'red' ? 'Infrared' : 'Blue'} off ${axis.toUpperCase()}`,
    unit: 'mm',
    get: () => machine.misses[source][axis],
    set: (way: number) => {
      machine.misses[source][axis] = way
    },
  })

  return {
    ...panel,
    controls: {
      frame: {
        label: 'Show the job',
        press: () => machine.showJob(),
        isEnabled: () => machine.state === 'ready' && !!machine.frame,
      },
      pedal,
      higher: { label: 'Head up', press: () => void machine.pressFocusKey('3') },
      lower: { label: 'Head down', press: () => void machine.pressFocusKey('4') },
      key,
      lid,
      ...(lidSensors.length > 1 &&
        each(lidSensors, (sensor) => ({
          label: `Sensor ${sensor}`,
          get: () => !machine.seesOpen(sensor),
          set: (isClosed) => machine.moveLid(!isClosed, [sensor]),
        }))),
      ...(lidSensors.length === 1 && {
        attachment: {
          label: 'Attachment',
          options: ATTACHMENTS,
          get: () => machine.attachment,
          set: (attachment: Attachment) => {
            machine.attachment = attachment
          },
        },
        belt: {
          label: 'Turns of the belt',
          get: () => Number(machine.settings.ConveyorURate),
          set: (scale: number) => scale > 0 && machine.measureBelt(scale),
        },
        askew: {
          label: 'Belt runs askew',
          get: () => Number(machine.settings.ConveyorAngleCompensate),
          set: (angle: number) => machine.measureBeltAngle(angle),
        },
      }),
      thickness: {
        label: 'Material',
        unit: 'mm',
        get: () => machine.thickness,
        set: (thickness) => {
          machine.thickness = thickness
        },
      },
      'camera-height': {
        label: 'Camera too high',
        unit: 'mm',
        get: () => Number(machine.settings.globalOffsetZ),
        set: (offset: number) => machine.shiftCamera(offset),
      },
      purifier,
    },
    troubles: {
      ...troubles,
      fire: { label: 'Fire seen', press: () => machine.seeFlame(true) },
      extinguisher: { label: 'Extinguisher is worn', press: () => machine.wearExtinguisher() },
      sleep: { label: 'Fall asleep', press: () => machine.fallAsleep(), isEnabled: () => machine.state === 'idle' },
      cut: { label: 'Power cut', press: () => machine.cutPower() },
      ...each(Object.keys(FAULTS) as Fault[], (fault) => ({
        label: FAULTS[fault].label,
        get: () => machine.faults.has(fault),
        set: (isThere) => machine.setFault(fault, isThere),
      })),
      'blue-x': miss('blue', 'x'),
      'blue-y': miss('blue', 'y'),
      'red-x': miss('red', 'x'),
      'red-y': miss('red', 'y'),
    },
  }
}
