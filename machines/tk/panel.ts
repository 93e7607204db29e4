import type { MachinePanel } from '../panel/machine-panel'
import type { TkMachine } from './tk-machine'

export const tkPanel = (machine: TkMachine): MachinePanel => ({
  values: () => ({ 'Laser head': machine.power ? `${machine.power} W` : 'not recognised' }),
  controls: {
    ...(machine.model.hasKey && {
      key: { label: 'Safety key', get: () => machine.hasKey, set: (on: boolean) => machine.turnKey(on) },
    }),
    socket: {
      label: 'Status socket',
      get: () => machine.hasSocket,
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
