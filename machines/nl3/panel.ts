/*
 * Gives the page of one machine its values, its large button, its controls and its ways to make
 * trouble. Nearly all of it is closures over the machine and its carriage, so each request reads
 * the present state and no copy has to be kept in step. Some setters assign a field outright,
 * others call a method of the machine. The names of the entries are the ids that requests use, so
 * a name that occurs twice in one group leaves just the later entry.
 */
import type { Controls, Setting } from '../panel/controls'
import type { MachinePanel } from '../panel/machine-panel'
import { type Attachment, ATTACHMENTS, CYLINDER_DIAMETER } from './attachments'
import { FAULTS } from './faults'
import { ACTIVE_HEADS, type ActiveHead, PASSIVE_HEADS, type PassiveHead, PEN_COLOURS } from './heads'
import type { Measuring, Nl3Machine } from './nl3-machine'
import { type PartName, PARTS } from './parts'

/**
 * Turns { a: { label: 'A' } } into { a: 'A' }, the form that the options of a setting have. The
 * keys must stay as they are, because useControl looks up the requested value among them.
 */
const labels = (choices: Record<string, { label: string }>) =>
  Object.fromEntries(Object.entries(choices).map(([name, { label }]) => [name, label]))

/**
 * Property names are text, so useControl finds the number 1 through String(1). It compares the
 * type of the value with that of the getter separately.
 */
const ATTITUDES = { 0: 'Level and still', 1: 'Tilted', 2: 'Moved about' }
/**
 * The Record type demands a label for each way of measuring, so a new one can't be left out of the
 * choice.
 */
const MEASURING: Record<Measuring, string> = {
  works: 'Works',
  tooLow: 'Finds nothing',
  tooHigh: 'Finds it too high',
  interrupted: 'Is interrupted',
}

export function nl3Panel(machine: Nl3Machine, troubles: Controls): MachinePanel {
  const { carriage } = machine
  // Asked anew at each use, since another head may have become active. While it gives nothing, the
  // row of the active head is missing and the exchange button is disabled.
  const serial = () => carriage.serialOf(carriage.active)
  // Writes into the one axis of the miss that the carriage holds, so the other axis keeps its
  // value.
  const beside = (axis: 'x' | 'y'): Setting<number> => ({
    label: `Active head sits askew, ${axis.toUpperCase()}`,
    unit: 'mm',
    get: () => carriage.miss[axis],
    set: (value) => {
      carriage.miss[axis] = value
    },
  })
  // Makes a switch for each entry of PARTS, under the name of the part: lid becomes a control with
  // the id "lid" and the label "Lid closed". A part added there appears here by itself.
  const parts = (Object.keys(PARTS) as PartName[]).map((name): [string, Setting<boolean>] => [
    name,
    { label: PARTS[name].label, get: () => machine.parts[name], set: (isOn) => machine.setPart(name, isOn) },
  ])
  return {
    // Spreading false or nothing adds no key, so a row shows only while its condition holds.
    values: () => ({
      ...(serial() && { 'Active head': serial() }),
      ...(machine.isCapped && { 'Ink head': 'in its cap' }),
      ...(machine.attachment !== 'none' && { Cylinder: `${CYLINDER_DIAMETER} mm across` }),
      ...(machine.isMarking && { Button: 'marks where the head is' }),
      ...(machine.hasLostHome && { 'Reference position': 'lost' }),
    }),
    // Without a return value the state sent as JSON has no start entry at all, which tells it from
    // a button that is disabled.
    start: () => (machine.isMarking ? { label: 'Mark', isEnabled: true } : undefined),
    controls: {
      active: {
        label: 'Active head',
        options: labels(ACTIVE_HEADS),
        get: () => carriage.active,
        set: (head: ActiveHead) => machine.fit({ active: head }),
      },
      passive: {
        label: 'Passive head',
        options: labels(PASSIVE_HEADS),
        get: () => carriage.passive,
        set: (head: PassiveHead) => machine.fit({ passive: head }),
      },
      pen: {
        label: 'Pen',
        options: PEN_COLOURS,
        get: () => carriage.penColour,
        set: (colour) => {
          carriage.penColour = colour
        },
      },
      thickness: {
        label: 'Thickness',
        unit: 'mm',
        get: () => machine.thickness,
        set: (thickness) => {
          machine.thickness = thickness
        },
      },
      attachment: {
        label: 'Attachment',
        options: labels(ATTACHMENTS),
        get: () => machine.attachment,
        set: (attachment: Attachment) => {
          machine.attachment = attachment
        },
      },
      lock: { label: 'Head lock', get: () => carriage.isLocked, set: (isLocked) => machine.lockHead(isLocked) },
      ...Object.fromEntries(parts),
    },
    troubles: {
      alarm: {
        label: 'What is wrong',
        options: { '': 'Nothing', ...FAULTS },
        get: () => machine.fault,
        set: (fault) => machine.fail(fault),
      },
      attitude: {
        label: 'The machine is',
        options: ATTITUDES,
        get: () => machine.attitude,
        set: (attitude) => machine.tilt(attitude),
      },
      measuring: {
        label: 'Measuring',
        options: MEASURING,
        get: () => machine.measuring,
        set: (measuring: Measuring) => {
          machine.measuring = measuring
        },
      },
      besideX: beside('x'),
      besideY: beside('y'),
      exchange: {
        label: 'Fit another head like this',
        press: () => machine.fit(),
        isEnabled: () => !!serial(),
      },
      calibrate: {
        label: 'Calibrate the tool from a computer',
        press: () => machine.calibrateTool(),
        isEnabled: () => carriage.isRotating,
      },
      ink: {
        label: 'Cable of the ink-jet head',
        get: () => machine.hasInkCable,
        set: (is) => {
          machine.hasInkCable = is
        },
      },
      pumpTold: {
        label: 'Air pump told as older ones',
        get: () => machine.tellsPump,
        set: (tells) => {
          machine.tellsPump = tells
        },
      },
      toolTold: {
        label: 'Answers which tool is turned',
        get: () => machine.tellsTool,
        set: (tells) => {
          machine.tellsTool = tells
        },
      },
      frames: {
        label: 'Takes frames directly',
        get: () => machine.takesFrames,
        set: (takes) => {
          machine.takesFrames = takes
        },
      },
      homing: { label: 'Interrupt homing', press: () => machine.interruptHoming(PARTS.lid.homing) },
      ...troubles,
    },
  }
}
