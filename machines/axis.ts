import { setTimeout as wait } from 'node:timers/promises'

/** An axis that is moved by itself, beside any program. */
export class Axis {
  private journey: AbortController | undefined

  constructor(
    private readonly clock: { readonly timeFactor: number },
    /** Millimetres. */
    public place = 0,
  ) {}

  get isMoving() {
    return !!this.journey
  }

  /** `feed` is in millimetres a minute. Answers whether it has arrived: another move and a stop end this one. */
  async goTo(place: number, feed: number): Promise<boolean> {
    this.stop()
    const journey = new AbortController()
    this.journey = journey
    const from = this.place
    const duration = (Math.abs(place - from) / feed) * 60_000
    const start = performance.now()
    try {
      await wait(duration / this.clock.timeFactor, undefined, { signal: journey.signal })
      this.place = place
      return true
    } catch {
      const share = ((performance.now() - start) * this.clock.timeFactor) / duration
      this.place = from + (place - from) * Math.min(share, 1)
      return false
    } finally {
      if (this.journey === journey) this.journey = undefined
    }
  }

  stop() {
    this.journey?.abort()
  }
}
