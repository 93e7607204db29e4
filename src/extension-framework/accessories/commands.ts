import { mapValues } from 'es-toolkit'
import { accessoryAddress, DONGLE } from '@/common/accessory-boards'
import { decodeAccessoryFrame, frameSubDeviceCommand, stripReplyChars } from '@/common/accessory-frame'
import { sleep } from '@/common/timing'
import type { CallTable, Link } from '../machine/link'
import { AUTOMATIC_GEAR, BOARDS, readFan, readList, readPurifier } from './records'

/** Passes a line on to the accessory of an address. Nothing when no answer came, or a damaged one. */
export type Say = (address: readonly number[], line: string) => Promise<string | undefined>

const command = <Arguments extends unknown[], Answer>(
  board: { type: number; subType: number },
  write: (...values: Arguments) => string,
  read: (answer?: string) => Answer,
) => ({ address: accessoryAddress(board), write, read })

const isDone = (answer?: string) => answer === 'OK'
/** What accessories answer to a setting decides nothing. */
const nothing = () => undefined

const COMMANDS = {
  /** Switches the search on: only then the dongle finds accessories that wait to be linked. */
  scan: command(DONGLE, (isOn: boolean) => (isOn ? 'M9091 E1 D180' : 'M9091 E0'), nothing),
  /** Lists all accessories within reach. */
  find: command(
    DONGLE,
    () => 'M9092 T5000',
    (answer = '') => readList(answer),
  ),
  /** Lists the accessories that belong to the machine; nothing when the dongle does not say. */
  list: command(
    DONGLE,
    () => 'M9098',
    (answer) => (answer === undefined ? undefined : readList(answer)),
  ),
  link: command(DONGLE, (id: string) => `M9093 A${id} B1`, isDone),
  forget: command(DONGLE, (id: string) => `M9097 A${id}`, isDone),

  readFan: command(
    BOARDS.fan,
    () => 'M9082',
    (answer) => (answer ? readFan(answer) : undefined),
  ),
  setFanGear: command(BOARDS.fan, (gear: number) => `M9064 A${gear}`, nothing),
  /** Leaves the fan to the jobs; with a gear, to the one that runs. */
  automateFan: command(BOARDS.fan, (gear: number = -1) => `M9064 B${gear}`, nothing),
  setFanBuzzer: command(BOARDS.fan, (isOn: boolean) => `M9079 S${Number(isOn)}`, nothing),

  readPurifier: command(
    BOARDS.purifier,
    () => 'M9033',
    (answer) => (answer ? readPurifier(answer) : undefined),
  ),
  setPurifierGear: command(
    BOARDS.purifier,
    (gear: number) => `M9039 ${gear === AUTOMATIC_GEAR ? 'C-1' : `A${gear}`}`,
    nothing,
  ),
}

type Table = typeof COMMANDS
export type AccessoryCommands = {
  readonly [Name in keyof Table]: (
    ...values: Parameters<Table[Name]['write']>
  ) => Promise<ReturnType<Table[Name]['read']>>
}

const REPEATS = 3

/** Accessories that were just linked do not know all of themselves yet. */
async function untilComplete<Answer>(ask: () => Promise<Answer>, isComplete: (answer: Answer) => boolean) {
  for (let repeat = 1; ; repeat++) {
    const answer = await ask()
    if (isComplete(answer) || repeat > REPEATS) return answer
    await sleep(repeat * 1000)
  }
}

export function accessoryCommands(say: Say): AccessoryCommands {
  const commands = mapValues(COMMANDS, ({ address, write, read }) => async (...values: unknown[]) => {
    const line = (write as (...values: unknown[]) => string)(...values)
    return read(await say(address, line))
  }) as AccessoryCommands
  return {
    ...commands,
    readFan: () => untilComplete(commands.readFan, (fan) => !fan || !!(fan.serialNumber && fan.version)),
    readPurifier: () => untilComplete(commands.readPurifier, (purifier) => !!purifier?.version),
  }
}

/** The row of machines that have a line to their accessories. */
const PASSTHROUGH = { setAccessoryInfo: { url: '/passthrough', method: 'post' } } satisfies CallTable

export function throughMachine(link: Link): Say {
  const { setAccessoryInfo } = link.calls(PASSTHROUGH)
  return async (address, line) => {
    const frame = frameSubDeviceCommand([...address, ...new TextEncoder().encode(`${line}\n`)])
    const request = { link: 'uart485', data_b64: btoa(String.fromCharCode(...frame)) }
    const answer = (await setAccessoryInfo({ data: request })) as { data_b64?: string } | undefined
    if (!answer?.data_b64) return undefined
    const bytes = Uint8Array.from(atob(answer.data_b64), (letter) => letter.charCodeAt(0))
    const reply = decodeAccessoryFrame(bytes)
    return reply ? stripReplyChars(reply.text, line.split(' ', 1)[0]) : undefined
  }
}
