/*
 * Connects the controls of the test panel to one machine. Each get reads the machine's present
 * state and each set changes it at once, so the panel keeps no copy of its own.
 */
import type { MachinePanel } from '../panel/machine-panel'
import type { TkMachine } from './tk-machine'

/** Laser heads that fit, by their watts. */
const HEADS = { 2: '2 W', 5: '5 W', 10: '10 W', 20: '20 W', 40: '40 W', 0: 'Not recognised' }

export const tkPanel = (machine: TkMachine): MachinePanel => ({
  values: () => ({}),
  controls: {
    head: {
      label: 'Laser head',
      options: HEADS,
      get: () => String(machine.power),
      // The next frame's shift follows from this: on TK1, 10 W shifts its outline by 16 mm in X,
      // 40 W by 21 mm in Y.
      set(watts) {
        machine.power = Number(watts)
      },
    },
    ...(machine.model.hasKey && {
      key: { label: 'Safety key', get: () => machine.hasKey, set: (on: boolean) => machine.turnKey(on) },
    }),
    socket: {
      label: 'Status socket',
      get: () => machine.hasSocket,
      // This restarts the machine, as the version changes during a restart.
      set: (on) => machine.changeFirmware(on),
    },
    card: {
      label: 'SD card',
      get: () => machine.hasCard,
      set: (on) => {
        machine.hasCard = on
      },
    },
  },
  troubles: { 'card-job': { label: 'Start a job from the card', press: () => machine.startFromCard() } },
  faults: {
    'err:flameCheck': 'Flame seen',
    'err:movingCheck': 'Machine moved',
    'err:tiltCheck': 'Machine tilted',
    'err:limitCheck': 'End switch hit',
    'ok:TMP_ERROR': 'Laser head too hot',
    'ok:ERROR': 'Unknown error',
  },
})
