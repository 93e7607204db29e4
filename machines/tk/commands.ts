import { joinHome, wifiAddress } from '../networks'
import type { TkMachine } from './tk-machine'

const WIFI_NAMES = ['Workshop', 'Studio 2.4', 'Library']

/** Arguments that these words take; those that ask without one may stand alone. */
const ARGUMENTS: Record<string, RegExp> = {
  M8: /^N(1|11|13)$/,
  M9: /^S[\d.]+ ?N\d+$/,
  M22: /^S1$/,
  M97: /^(S[01])?$/,
  M98: /^(X-?[\d.]+ Y-?[\d.]+)?$/,
  M309: /^(N[1-3])?$/,
  M310: /^(N\d)?$/,
  M318: /^([NS][01])?$/,
  M319: /^([NS][01])?$/,
}

/** Words that belong to a program: they move the head or prepare a move. */
const PROGRAM_WORDS = new Set(['M17', 'M18', 'M101', 'M102', 'M106', 'M205', 'M207', 'M28'])

const number = (text: string, letter: string, fallback: number) => {
  const found = new RegExp(`${letter}\\s*(-?[\\d.]+)`).exec(text)
  return found ? Number(found[1]) : fallback
}

interface CommandAnswer {
  /** The line that answers a question or confirms a mode; commands that only set something have none. */
  answer?: string
}

/** Carries out one line; answers null when it is part of a program, and nothing when the machine doesn't know it. */
export function runCommand(machine: TkMachine, line: string): CommandAnswer | null | undefined {
  const [, word = '', argument = ''] = /^\s*([A-Z]\d+)?\s*(.*?)\s*$/s.exec(line) ?? []
  if (!line.trim()) return undefined
  if (!word || word.startsWith('G') || PROGRAM_WORDS.has(word)) return null
  if (ARGUMENTS[word]?.test(argument) === false) return undefined
  const { settings } = machine
  const isQuestion = !argument
  switch (word) {
    case 'M8':
      if (argument === 'N13') machine.awaitFrame()
      else machine.awaitStream(argument === 'N11')
      return { answer: argument === 'N11' ? 'M8 N11' : undefined }
    case 'M9':
      machine.setLight(number(argument, 'S', 0))
      return {}
    case 'M22':
      machine.pause()
      return {}
    case 'M66':
      return { answer: machine.hasKey ? 'M66 S0' : 'M66 S1' }
    case 'M96':
      return { answer: machine.isBusy ? 'M96 N1' : 'M96 N0' }
    case 'M97':
      if (isQuestion) return { answer: `M97 S${settings.locateMode}` }
      settings.locateMode = number(argument, 'S', 0)
      return {}
    case 'M98':
      if (isQuestion) return { answer: `M98 X${settings.crossX} Y${settings.crossY}` }
      settings.crossX = number(argument, 'X', settings.crossX)
      settings.crossY = number(argument, 'Y', settings.crossY)
      return {}
    case 'M99':
      return { answer: `M99 ${machine.version}` }
    case 'M100':
      if (isQuestion) return { answer: `M100 ${machine.name}` }
      machine.name = withoutQuotes(argument)
      return {}
    case 'M108':
      machine.stop()
      return {}
    case 'M116':
      return { answer: `M116 X0 Y${machine.power}` }
    case 'M206':
      return machine.takeFrame(argument.split(':').join('\n')) ? {} : undefined
    case 'M304':
      return { answer: `M304 ${machine.serialNumber}` }
    case 'M309':
      if (isQuestion) return { answer: `M309 N${settings.flameSensitivity}` }
      settings.flameSensitivity = number(argument, 'N', 2)
      return {}
    case 'M310':
      if (isQuestion) return { answer: `M310 N${settings.flameAlarm}` }
      settings.flameAlarm = number(argument, 'N', 4)
      return {}
    case 'M318':
      if (isQuestion) return { answer: `M318 N${settings.moveStop}` }
      settings.moveStop = number(argument, '[NS]', 0)
      return {}
    case 'M319':
      if (isQuestion) return { answer: `M319 N${settings.limitSwitch}` }
      settings.limitSwitch = number(argument, '[NS]', 0)
      return {}
    case 'M2000':
      return { answer: `M2000 N${WIFI_NAMES.length} ${WIFI_NAMES.map((name) => `"${name}"`).join(' ')}` }
    case 'M2001': {
      const [name = '', password = ''] = [...argument.matchAll(/"([^"]*)"/g)].map(([, text]) => text)
      joinHome(machine, name, password)
      return {}
    }
    case 'M2002':
      return { answer: `M2002 ${wifiAddress(machine)}` }
    // A mode for the programs of others, and settings that nothing here hangs on.
    case 'M112':
    case 'M204':
    case 'M317':
      return {}
  }
}

/** The new name comes as a JSON text. */
function withoutQuotes(text: string): string {
  try {
    return String(JSON.parse(text))
  } catch {
    return text
  }
}
