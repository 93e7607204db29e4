import type { Job, Link, Transfer } from '@lathmere/framework'
import type { Tk, TkDriver, TkInfo } from './info'
import type { TkProcessSettings } from './process-settings'
import type { SilentMachine } from './silent-machine'
import type { StatusFlags } from './words'

/** Rules of one model for what it says and is told. */
export interface TkSpeech {
  process: TkProcessSettings
  /** Milliseconds that a frame may take to arrive; there is no limit without it. */
  frameLimit?: number
  /** Fires only with its safety key. */
  needsKey?: boolean
  /** Says when its head has arrived. */
  confirmsMoves?(info: TkInfo): boolean
  /** Homing switches the light spot off, and off it stays. */
  staysDark?: boolean
}

/** The way to a machine: over the network or on a cable. */
export interface Way {
  readonly isSerial: boolean
  /** The machine says nothing by itself, and is asked instead. */
  readonly isSilent: boolean
  /** Commands as they are written there. */
  readonly commands: { readonly end: string; readonly quitLight: string; readonly afterStop?: string }
  isIdle(): Promise<boolean>
  hasKey(): Promise<boolean>
  /** Answers by which light jobs are placed, and where the cross falls. */
  readPointer(): Promise<Partial<TkInfo>>
  /** Sends a command. */
  say(text: string): Promise<unknown>
  /** Has several lines carried out. */
  run(lines: string): Promise<unknown>
  trace(program: string): Promise<unknown>
  /** Sends a job's program, and ends when the machine has it or waits for it; `read` takes the words about that. */
  send(path: string, around: Job['around'], transfer: Transfer, read: (word: string) => void): Promise<unknown>
  /** The machine asks for the program that it was told of. Fails when it doesn't get it. */
  stream?(): Promise<unknown>
  endJob(): Promise<unknown>
  /** Members of the driver that need nothing but this way. */
  readonly driver: Pick<
    TkDriver,
    'hasCard' | 'pause' | 'readFlameAlarm' | 'rename' | 'set' | 'readVersion' | 'firmware' | 'install' | 'listNetworks'
  >
}

/** A connected machine, as all parts of its driver know it. */
export interface TkSession {
  readonly machine: Tk
  readonly link: Link
  readonly speech: TkSpeech
  readonly way: Way
  /** Takes a word of the machine, or one that we say in its place. */
  read(line: string): void
  /** Asks a machine that says nothing by itself. */
  silent?: SilentMachine
  flags: StatusFlags
  /** Whether the head has moved since the last job. */
  hasMoved: boolean
  /** Whether its light may be on though its switch shows it as off: the light was on, or a job has run. */
  mayBeLit: boolean
}

/** Leaves the machine to a task that nobody waits for. */
export const inBackground = ({ machine }: TkSession, task: Promise<unknown>): void =>
  void task.catch((error) => machine.app.log.error('the machine did not answer', error))
