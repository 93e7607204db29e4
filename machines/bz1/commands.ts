/*
 * Turns a text message into calls on the machine and, where there is one, a single answer line. A
 * message with a move in it goes to the machine whole, as a small program. Otherwise each line is
 * split into a word and its argument, looked up first among the stored settings and then in the
 * table of answers. The table reads and changes the same machine object that the large record
 * describes, so both show its state at the moment of asking.
 */
import type { Accessories } from '../accessories/accessories'
import { joinHome, wifiAddress } from '../networks'
import { PROBE, type Bz1Machine } from './bz1-machine'

/** Words that move the head, or get it ready for that. */
export const isMove = (line: string) => /^(G\d|M11[01]\b)/.test(line)
/**
 * Moves that stand in for a homing word: M111 S7 becomes G90, G0 Z0 and M28, one to a line.
 */
const HOMES: Record<string, string> = { S2: 'G0 Z0', S3: 'M28', S7: 'G0 Z0\nM28' }

/**
 * Gives the texts between quotes in order, without the quotes; text that has none gives an empty
 * list, which callers meet with a default.
 */
const quotedIn = (text: string) => [...text.matchAll(/"([^"]*)"/g)].map(([, inner]) => inner)

/** The place of the head over the bed; on a cylinder the beam's place on the piece is another one. */
const placeText = ({ places: { X, Y, Z } }: Bz1Machine) => `X${X / 1000} Y${Y / 1000} Z${Z / 1000} U0`

/** The large record that tells most of what it is. */
function describeMachine(machine: Bz1Machine, wired: readonly string[]): string {
  const { settings, serialNumber } = machine
  const record = {
    M100: machine.name,
    M310: serialNumber,
    M222: `S${machine.does}`,
    M99: machine.version,
    M1199: machine.otherBoards.laser,
    M2099: machine.otherBoards.network,
    M97: settings.text('M97'),
    M13: settings.text('M13'),
    M116: `X1 Y${machine.power} B0`,
    M321: `S${Number(!machine.hasCard)}`,
    M345: `S${Number(machine.hasKey)}`,
    M27: placeText(machine),
    M98: 'X0 Y0',
    M54: `T${machine.hasRisers ? 2 : 0}`,
    M1098: wired,
  }
  // Keys stand without quotes, and texts in single ones.
  const fields = Object.entries(record).map(([key, value]) => `${key}:${JSON.stringify(value).replaceAll('"', "'")}`)
  return `{${fields.join(',')}}`
}

/** Versions of what is plugged in: purifier, fire box, two air pumps, a newer fire box, and the dongle. */
export const wiredParts = ({ pumps }: Bz1Machine, { hasDongle }: Accessories) => [
  '',
  '',
  pumps.old,
  pumps.new,
  '',
  hasDongle ? 'V40.214.001' : '',
]

/** Obeys what comes in one message; answers the line for whoever has asked. */
export function createCommands(machine: Bz1Machine, accessories: Accessories) {
  const { settings } = machine

  // Each handler gets the text after its word, empty when there is none. Returning undefined means
  // silence, while an empty string still answers with the bare word.
  const ANSWERS: Record<string, (argument: string) => string | undefined | void> = {
    M2003: () => describeMachine(machine, wiredParts(machine, accessories)),
    M2002: () => JSON.stringify(wifiAddress(machine)),
    M222: () => `S${machine.does}`,
    M303: () => placeText(machine),
    M15: () => `A${Number(machine.hasPump)}`,
    M25: () => `X0 Y1 Z0 T${Number(machine.isLidOpen)} B${machine.riser}`,
    M99: () => machine.version,
    M321: () => `S${Number(!machine.hasCard)}`,
    M343: () => 'S5',
    M345: () => `S${Number(machine.hasKey)}`,
    M362: () => `S${machine.probe}`,
    M366: () => 'X420 Y20',
    M311(argument) {
      if (argument === 'R0') machine.probe = 1
      // R0 sets the probe state and stays silent; another argument is echoed, and the touch
      // follows, provided that a measurement is running.
      if (argument === 'R0' || !machine.isMeasuring) return undefined
      // The answer comes first.
      setTimeout(() => machine.touch())
      return argument
    },
    M312(argument) {
      machine.measure(argument === 'S1')
      return argument
    },
    M815: () => `T${Math.round(machine.seconds)}`,
    M1109: () => machine.crossText,
    M1113: () => `X${PROBE.x} Y${PROBE.y}`,
    M499: (argument) => argument,
    M2008: () => 'A12 B34 C56',
    M2240: () => `I${Number(machine.isBlinded)}`,
    M9077: () => '',
    M322: () => (machine.hasCard ? 'R0' : 'R1'),
    M810(argument) {
      // Without an argument this reads the id, and an empty one is told as "NULL". An argument
      // without quotes empties the id, whereas M100 below keeps the old name in that case.
      if (!argument) return machine.taskId ? `"${machine.taskId}"` : '"NULL"'
      machine.taskId = quotedIn(argument)[0] ?? ''
    },
    M100(argument) {
      if (!argument) return machine.name
      machine.name = quotedIn(argument)[0] ?? machine.name
    },
    M2001(argument) {
      const [name = '', password = ''] = quotedIn(argument)
      joinHome(machine, name, password)
    },
    M22(argument) {
      if (argument === 'S0') machine.resume()
      else if (argument === 'S1') machine.pause()
      else if (argument === 'S4') machine.startMarking()
    },
    M108() {
      machine.stop()
      return ''
    },
    M206(argument) {
      if (argument === 'S0') machine.readyFrame()
      else if (argument === 'S1') machine.startFrame()
      else if (argument === 'S2') machine.endFrame()
      else return
      return argument
    },
    /** What was sent is whole. */
    M323(argument) {
      if (argument === 'S1') machine.takeJob()
    },
    M328(argument) {
      if (argument === 'S1') machine.takeJob()
      return argument
    },
    M2000: () => "{'Workshop':88,'Studio 2.4':61}",
  }

  function obey(line: string): string | undefined {
    const [, word, argument] = /^(\S*)\s*(.*?)\s*$/.exec(line)!
    // Settings come before the table. With an argument they change silently, and without one they
    // are read: M7 N1 answers nothing, and a following M7 answers "M7 N1 D30".
    if (settings.has(word) && argument) {
      settings.change(word, argument)
      return undefined
    }
    const answer = settings.has(word) ? settings.text(word) : ANSWERS[word]?.(argument)
    // The trim removes the space left by an empty answer, so M108 is answered as "M108".
    return answer === undefined ? undefined : `${word} ${answer}`.trim()
  }

  return (message: string): string | undefined => {
    const lines = message.split('\n').map((line) => line.trim())
    // One move is enough to make the whole message a program, so a question in the same message
    // gets no answer here. A homing word replaces all its lines.
    if (lines.some(isMove)) {
      const [, home] = /M111 (S\d)/.exec(message) ?? []
      machine.move(home ? `G90\n${HOMES[home]}` : lines.join('\n'))
      return undefined
    }
    // All lines are obeyed before the first answer is picked: "M100" followed by "M108" returns
    // the name, yet the machine has stopped too.
    return lines.map((line) => (line ? obey(line) : undefined)).find((answer) => answer !== undefined)
  }
}
