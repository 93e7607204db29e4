/*
 * Describes the machine's panel as data: a start button, values to show, controls, troubles and
 * faults. Nothing is copied here: getters read the machine or its boards when called, and setters
 * write back to them. Some setters assign a field, while others call a machine method so that it
 * can act on the change.
 */
import type { MachinePanel } from '../panel/machine-panel'
import type { BoardUpdates } from './boards'
import type { Bz1Machine } from './bz1-machine'

const BOARDS = { none: 'None', motion: 'Motion', laser: 'Laser', network: 'Wi-Fi' }
/**
 * The keys become text as object keys, hence the String and Number around the riser's value below.
 */
const RISERS = { 0: 'Its feet', 1: 'One riser', 2: 'Two risers' }

export const bz1Panel = (machine: Bz1Machine, boards: BoardUpdates): MachinePanel => ({
  start() {
    // A ready frame comes first; without one, the button reads Rest during framing and is absent
    // at other times.
    if (machine.isFrameReady) return { label: 'Start framing', isEnabled: true }
    return machine.activity === 'framing' ? { label: 'Rest', isEnabled: true } : undefined
  },
  values: () => ({
    'Laser head': machine.power ? `${machine.power} W` : 'not recognised',
    Pointer: machine.showsCross ? 'Red cross' : 'Laser spot',
    'To the material': `${machine.distance} mm`,
    'Head lowered by': `${machine.z} mm`,
  }),
  controls: {
    thickness: {
      label: 'Height of the material',
      unit: 'mm',
      get: () => machine.thickness,
      set: (thickness) => {
        machine.thickness = thickness
      },
    },
    cylinder: {
      label: 'Cylinder on rollers',
      get: () => machine.hasCylinder,
      set: (isThere) => {
        machine.hasCylinder = isThere
      },
    },
    surface: {
      label: 'Its surface',
      options: { flat: 'Flat', slope: 'Rises to the right', dome: 'A dome' },
      get: () => machine.surface,
      set: (surface) => {
        // The cast is not checked at run time, so the option keys above must stay equal to the
        // surfaces that the machine knows.
        machine.surface = surface as typeof machine.surface
      },
    },
    riser: {
      label: 'Stands on',
      options: RISERS,
      get: () => String(machine.riser),
      set: (riser) => machine.raiseOn(Number(riser)),
    },
    risers: {
      label: 'All four risers',
      // Separate from the riser choice above: this one is told as T2 or T0 by M54 in the large
      // record, while M25 tells the other as B.
      get: () => machine.hasRisers,
      set: (are) => {
        machine.hasRisers = are
      },
    },
    key: { label: 'USB key', get: () => machine.hasKey, set: (isIn) => machine.turnKey(isIn) },
    card: { label: 'SD card', get: () => machine.hasCard, set: (isIn) => machine.plugCard(isIn) },
    lid: { label: 'Lid closed', get: () => !machine.isLidOpen, set: (isClosed) => machine.moveLid(!isClosed) },
    temperature: {
      label: 'Laser temperature',
      unit: '°C',
      get: () => machine.temperature,
      set: (temperature) => machine.heat(temperature),
    },
  },
  troubles: {
    board: {
      label: 'Board that refuses firmware',
      options: BOARDS,
      get: () => boards.broken,
      set: (board) => {
        boards.broken = board
      },
    },
    restart: { label: 'Restart', press: () => machine.restart(() => undefined) },
    probe: {
      label: 'Probe works',
      // The switch shows the opposite of the stored flag: turning it off sets hasBrokenProbe to
      // true.
      get: () => !machine.hasBrokenProbe,
      set: (works) => {
        machine.hasBrokenProbe = !works
      },
    },
    sun: {
      label: 'Bright light',
      get: () => machine.isBlinded,
      set: (is) => {
        machine.isBlinded = is
      },
    },
    clients: {
      label: 'Phones connected',
      // The same count is told over HTTP, as text, for socket_conn_num; setting 3 here gives "3"
      // there.
      get: () => machine.clients,
      set: (clients) => {
        machine.clients = clients
      },
    },
  },
  faults: {
    'M53 F5': 'Flame seen',
    'M222 S9': 'Fire',
    'M222 S4': 'Tilted',
    'M222 S22': 'Laser out of control',
    'M53 W1': 'Laser too hot',
    'M53 L1': 'Lens wants cleaning',
    'M363 S3': 'Probe not reset',
    'M363 S2': 'Probe broken',
  },
})
