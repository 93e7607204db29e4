/*
 * Describes the machine's panel: its pieces, readings, controls and troubles. The machine's state
 * is read anew at each call, so changes that come over a link show too, and setters go through its
 * methods where an action has to report, pause or restart. Only the chosen fault and its severity
 * are kept here.
 */
import type { Controls } from '../panel/controls'
import type { MachinePanel } from '../panel/machine-panel'
import { type Attachment, ATTACHMENTS, type LoadName, LOADS } from './bed'
import type { HwMachine } from './hw-machine'
import type { Build } from './models'

const labels = (choices: Record<string, { label: string }>) =>
  Object.fromEntries(Object.entries(choices).map(([name, { label }]) => [name, label]))

const BUILDS: Record<Build, string> = { later: 'A later one', first: 'A first one' }
const NOTHING = { '': 'Nothing' }

export function hwPanel(machine: HwMachine, doorTroubles: Controls): MachinePanel {
  const { hasKey, faults, watts } = machine.model
  let fault = ''
  let isFatal = false
  return {
    pieces: () => LOADS[machine.load].pieces,
    // A light of 255 reads 100 %, and 128 reads 50 %. Spreading false or 0 adds no entry, so the
    // lid and the alarms appear only when there is something to tell.
    values: () => ({
      Laser: `${watts} W`,
      Light: machine.light ? `${Math.round(machine.light / 2.55)} %` : 'off',
      ...(machine.isLidLocked && { Lid: 'locked' }),
      ...(machine.alarms.length && { Alarms: String(machine.alarms.length) }),
    }),
    controls: {
      load: {
        label: 'On the bed',
        options: labels(LOADS),
        get: () => machine.load,
        // Also sets the height and the attachment anew and clears the picture, so choose the load
        // before those two.
        set: (load: LoadName) => machine.lay(load),
      },
      top: {
        label: 'Its height',
        unit: 'mm',
        get: () => machine.top,
        set: (top) => {
          machine.top = top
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
      lid: { label: 'Lid closed', get: () => !machine.isLidOpen, set: (isClosed) => machine.moveLid(!isClosed) },
      drawer: {
        label: 'Drawer in',
        get: () => !machine.isDrawerOpen,
        set: (isClosed) => machine.moveDrawer(!isClosed),
      },
      ...(hasKey && {
        key: { label: 'Safety key', get: () => machine.hasKey, set: (isIn: boolean) => machine.turnKey(isIn) },
      }),
    },
    troubles: {
      alarm: {
        label: 'What is wrong',
        options: { ...NOTHING, ...faults },
        get: () => fault,
        // The severity counts at the moment of choosing; switching it later leaves a fault already
        // sent as it is. Choosing Nothing mends all lasting alarms, not just the last one chosen.
        set(name) {
          fault = name
          if (name) machine.fail(name, isFatal)
          else machine.mend()
        },
      },
      build: {
        label: 'Build',
        options: BUILDS,
        get: () => machine.build,
        // Restarts the machine; the last four characters of its serial number stay.
        set: (build: Build) => machine.exchange(build),
      },
      fatal: {
        label: 'Faults are fatal',
        get: () => isFatal,
        set: (on) => {
          isFatal = on
        },
      },
      files: {
        label: "Hands out its cameras' files",
        get: () => machine.handsOutFiles,
        set: (handsOut) => {
          machine.handsOutFiles = handsOut
        },
      },
      sleep: { label: 'Fall asleep', press: () => machine.fallAsleep(), isEnabled: () => machine.state === 'idle' },
      ...doorTroubles,
    },
  }
}
