import { SilentService } from '../bridge/service'
import { HOST_LIMIT_MS } from './time-limits'

/** The host acts, but nobody waits for its answer. */
const NO_ANSWER = 0

/** The host's log file. */
export class LogService extends SilentService {
  constructor() {
    super('qlog')
  }

  size = () => this.request<number>('size', [], HOST_LIMIT_MS)
  path = () => this.request<string>('path', [], HOST_LIMIT_MS)
  switchLevel = (level: string) => this.tell('switchLevel', [level], NO_ANSWER)
  clear = () => this.tell('clear', [], NO_ANSWER)
  openLog = () => this.tell('openLog', [1], NO_ANSWER)

  /** Writes to the file, which only errors reach. */
  emit = (tag: string, level: string, ...args: unknown[]): void => {
    if (level === 'error') this.tell('emitLog', [tag, level, args], NO_ANSWER)
  }
}
