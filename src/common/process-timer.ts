/** Milliseconds of a job, up or down, by the wall clock: a page that sleeps loses none. */
export class ProcessTimer {
  timeUse = 0
  private lastTick = 0
  private running = false
  private countsDown = false
  private held: number | undefined
  private handle: ReturnType<typeof setInterval> | undefined

  constructor(
    private readonly onTick: (timeUse: number) => void = () => undefined,
    private readonly period = 100,
  ) {}

  get isRunning(): boolean {
    return this.running
  }

  start(): void {
    this.countsDown = false
    this.resume()
  }

  /** Counts down from the given seconds, or goes on where a count stands. */
  startCountdown(seconds: number): void {
    if (this.timeUse === 0) {
      this.countsDown = true
      this.timeUse = seconds * 1000
    }
    this.resume()
  }

  pause(): void {
    if (!this.running) return
    this.tick()
    this.running = false
    this.held = this.timeUse
    clearInterval(this.handle)
  }

  reset(): void {
    this.running = false
    this.countsDown = false
    this.lastTick = 0
    this.timeUse = 0
    clearInterval(this.handle)
  }

  /** Corrects a count after a reconnection. */
  setStart(total: number, elapsed: number): void {
    if (total <= 0) return
    this.timeUse = (total - elapsed) * 1000
    this.lastTick = Date.now()
    if (this.held !== undefined) this.held -= elapsed * 1000
  }

  setTimeUse(seconds: number): void {
    this.timeUse = seconds * 1000
    this.lastTick = Date.now()
  }

  /** Counts what has passed since the last tick: the browser gives a hidden page one a minute. */
  renew(): void {
    if (this.running) this.tick()
  }

  private resume(): void {
    if (this.running) return
    this.lastTick = Date.now()
    if (this.held !== undefined) {
      this.timeUse = this.held
      this.held = undefined
    }
    this.running = true
    this.handle = setInterval(() => this.tick(), this.period)
  }

  private tick(): void {
    const now = Date.now()
    const passed = now - this.lastTick
    this.lastTick = now
    if (!passed) return
    this.timeUse += this.countsDown ? -passed : passed
    this.onTick(this.timeUse)
  }
}
