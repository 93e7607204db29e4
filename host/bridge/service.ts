/** Parts of a native service of the host, and the context that it may use. */

export interface Folders {
  /** Holds everything that the application keeps; the page calls it the application data root. */
  root: string
  temp: string
  /** The built page. */
  main: string
  /** Fonts that came with the system, read only. */
  fonts: string[]
}

/** Real address of a machine's port; simulated hotspots and loopback blocks are mapped here. */
export interface MachineAddress {
  host: string
  port: number
}

export interface HostContext {
  folders: Folders
  /** The loopback address that belongs to this run, 127.a.b.1. */
  ownAddress: string
  /** Turns a path from the page into an absolute one, or throws when it leaves the permitted folders. */
  resolvePath(path: string, purpose?: 'read' | 'write'): string
  /** The form in which the page knows an absolute path; it always begins with "/". */
  pagePath(path: string): string
  machineAddress(ip: string, port: number): MachineAddress
  /** Sends what goes to one address to another, as a joined hotspot does; null ends it. */
  redirectMachine(ip: string, target: string | null): void
  /** Sends an event to the service of that name in every open page. */
  emit(service: string, eventName: string, data: unknown): void
  /** Whether a page is open, by its name; one that is away for a moment is waited for. */
  isPageOpen(name: string): Promise<boolean>
  log(level: LogLevel, ...parts: unknown[]): void
  settings: HostSettings
}

export type LogLevel = 'debug' | 'info' | 'warn' | 'error'

/** Small answers that a phone would take from its system, kept in a file of the data folder. */
export interface HostSettings {
  get<T>(key: string, fallback: T): T
  set(key: string, value: unknown): void
}

/** `params` are the arguments as the page sent them; a thrown error becomes a failed reply with its message. */
export type HostMethod = (...params: any[]) => unknown

export interface HostService {
  /** The name that the page addresses, for example "qfile". */
  name: string
  methods: Record<string, HostMethod>
  /** Ends everything that the service keeps open. */
  close?(): void | Promise<void>
}

export type CreateService = (context: HostContext) => HostService
