/*
 * Joins what the pages of all machines share with what a family adds, and makes a request listener
 * of it. For each request state() gathers a fresh picture of the machine, while act() passes an
 * action on to it. Both use the same two groups of controls, built once, so whatever is listed can
 * also be used by its id. The one thing remembered here is the list of latest words, which the
 * machine's events fill from the moment the panel is made.
 */
import sharp from 'sharp'
import type { Outline } from '../cameras/pieces'
import type { SimulatedMachine } from '../machine'
import { admitsPhone, networkControls, networkTroubles, tellReach } from '../networks'
import { type Action, type Controls, describeControls, useControl } from './controls'
import { createPanel, json, readBody } from './panel'
import { packTiles } from './tiles'

/** Parts of a family's page besides the bed and the buttons of every machine. */
export interface MachinePanel {
  /**
   * These may replace "cancel" and "clear" of the common controls, but network controls and
   * "power" are spread later and win over them.
   */
  controls?: Controls
  /** The large button, where it does something else than with other machines. */
  start?(): { label: string; isEnabled: boolean } | undefined
  /**
   * Asked for at each state request. The rows stand before Position and Firmware, and can't change
   * what those two say.
   */
  values?(): Record<string, string>
  /** What lies on the bare bed; without any a sheet covers it all. */
  pieces?(): readonly Outline[]
  /** Words that a sensor says, and what has happened then. */
  faults?: Record<string, string>
  /** Other ways to make trouble. */
  troubles?: Controls
}

/**
 * Each further field serves one action: word goes with "fault", x and y with "move", factor with
 * "speed".
 */
interface MachineAction extends Action {
  word?: string
  x?: number
  y?: number
  factor?: number
}

const SHOWN_WORDS = 8

/** The page of a machine: its bed, its buttons, and the same for tests. */
export function createMachinePanel(machine: SimulatedMachine, panel: MachinePanel) {
  const words: string[] = []
  machine.on('word', (word) => {
    words.unshift(inShort(word))
    // The newest word comes first, so cutting the length drops the oldest: a ninth word pushes out
    // the first. Without Math.min a short list would be stretched with empty places.
    words.length = Math.min(words.length, SHOWN_WORDS)
  })

  const controls: Controls = {
    cancel: {
      label: 'Cancel',
      press: () => machine.pressCancel(),
      // A job that waits for the button can be cancelled as well, hence the second condition.
      isEnabled: () => machine.isBusy || machine.state === 'ready',
    },
    clear: { label: 'New sheet', press: () => machine.picture.clear() },
    ...panel.controls,
    ...networkControls(machine),
    power: { label: 'Power', get: () => machine.state !== 'off', set: (on) => machine.switchPower(on) },
  }
  const troubles: Controls = {
    drop: { label: 'Drop the connection', press: () => machine.dropLinks() },
    ...networkTroubles(machine),
    ...panel.troubles,
  }

  // Keys without a value vanish from the JSON; progress becomes null instead, so its key stays. Of
  // the hotspot's password it tells only whether there is one.
  const state = () => ({
    name: machine.name,
    kind: `${machine.modelName} · ${machine.serialNumber}`,
    serialNumber: machine.serialNumber,
    address: machine.address,
    hotspot: {
      name: machine.hotspot.name,
      hasPassword: machine.hotspot.password !== '',
      isOpen: machine.reach === 'own',
    },
    timeFactor: machine.timeFactor,
    state: machine.state,
    activity: machine.activity,
    start: panel.start?.(),
    progress: machine.progress ?? null,
    position: machine.position,
    bed: machine.bed,
    outline: machine.outline,
    pieces: (panel.pieces?.() ?? []).map(pathOf),
    lightPower: machine.lightPower,
    revision: machine.picture.revision,
    lastJob: machine.picture.latest,
    sheet: machine.picture.sheet,
    complaints: machine.complaints,
    words,
    controls: describeControls(controls),
    values: {
      Address: machine.address,
      ...tellReach(machine),
      ...panel.values?.(),
      Position: `${machine.position.x.toFixed(1)}, ${machine.position.y.toFixed(1)} mm`,
      Firmware: machine.version,
    },
    troubles: describeControls(troubles),
    faults: panel.faults ?? {},
  })

  // The four names handled first never reach useControl, so no control should bear one of them.
  // Where a control and a trouble share a name, the trouble is used. Speed is at least 1: a factor
  // of 20 stays, while 0.5, 0 or a text that is no number gives 1.
  function act(action: MachineAction) {
    if (action.action === 'start') machine.pressStart()
    else if (action.action === 'fault') machine.raise(String(action.word))
    else if (action.action === 'move') machine.moveHead(Number(action.x), Number(action.y))
    else if (action.action === 'speed') machine.timeFactor = Math.max(1, Number(action.factor) || 1)
    else useControl({ ...controls, ...troubles }, action)
  }

  return createPanel({
    state,
    act,
    routes: {
      'GET /tiles': (_, query) => ({
        type: 'application/octet-stream',
        body: packTiles(machine.picture, Number(query.get('since') ?? 0)),
      }),
      'GET /picture.png': async () => ({ type: 'image/png', body: await drawPicture(machine) }),
      'POST /join': async (request) => {
        const { password } = JSON.parse(await readBody(request))
        return json(admitsPhone(machine, password))
      },
    },
  })
}

/**
 * Writes a closed SVG path: the corners (0, 0), (10, 0) and (10, 5) give "M0.00 0.00L10.00
 * 0.00L10.00 5.00Z".
 */
const pathOf = (outline: Outline) => `M${outline.map(({ x, y }) => `${x.toFixed(2)} ${y.toFixed(2)}`).join('L')}Z`

/** A report without its punctuation. */
function inShort(word: string): string {
  // Plain words stay as they are. A record loses its level, and an info that is no text is shown
  // as JSON, so a lid report reads "GAP OPEN" and a change of mode ends with its object.
  if (!word.startsWith('{')) return word
  const { module, type, info } = JSON.parse(word)
  return [module, type, typeof info === 'string' ? info : JSON.stringify(info)].join(' ')
}

/** Draws the bed on white paper, one pixel a cell: black where it is burnt, and inks in their colours. */
function drawPicture({ picture, bed }: SimulatedMachine): Promise<Buffer> {
  // Ten cells make a millimetre. Rounding up gives a last, partial cell its pixel: 128.25 mm
  // becomes 1283 pixels.
  const width = Math.ceil(bed.width * 10)
  const height = Math.ceil(bed.height * 10)
  const box = { left: 0, top: 0, right: width, bottom: height }
  const { isColoured } = picture
  const pixels = isColoured ? picture.readColours(box) : picture.read(box)
  // Marks grow with their strength, but in a grey picture 255 is white, so an untouched 0 must
  // become 255. Colours are already as they are seen and stay.
  if (!isColoured) for (let index = 0; index < pixels.length; index++) pixels[index] = 255 - pixels[index]
  return sharp(pixels, { raw: { width, height, channels: isColoured ? 3 : 1 } })
    .toColourspace(isColoured ? 'srgb' : 'b-w')
    .png()
    .toBuffer()
}
