import type { Point } from '@/geometry'
import { passChecks, Refused } from '../checks/checks'
import type { Link } from '../machine/link'
import type { Machine } from '../machine/machine'
import type { Corner, ProbePoint, SurfacePoint } from './probe-grid'

/** The same point could not be measured twice. */
export class PointFailed extends Error {
  override readonly name = 'PointFailed'
}

/** The machine has gone, or doesn't answer any more. */
export class MachineSilent extends Error {
  override readonly name = 'MachineSilent'
}
const SILENCE = /^(timeout of \d+ms exceeded|Network Error)$/

export type PointState = 'busy' | 'measured' | 'failed'

/** A user measures a surface, one action after another. However that ends, the machine is left as it was, once. */
export class Measurement {
  private last: Promise<unknown> = Promise.resolve()
  private run = new AbortController()
  /** The link over which the machine was opened. One that is back on another link is as it was already. */
  private link: Link | undefined
  private first: Point | undefined

  constructor(private readonly machine: Machine) {}

  private get gauge() {
    return this.machine.model.surface!
  }

  private inTurn<T>(task: () => Promise<T>): Promise<T> {
    const next = this.last.then(task)
    this.last = next.catch(() => undefined)
    return next
  }

  private act<T>(task: () => Promise<T>): Promise<T> {
    return this.inTurn(async () => {
      const { gauge, machine } = this
      await passChecks(machine, gauge.checks)
      if (this.link !== machine.link) {
        this.link = machine.link
        await gauge.open?.(machine)
      }
      return task()
    })
  }

  open = (): Promise<void> => this.act(async () => undefined)
  driveHome = (): Promise<unknown> => this.act(() => this.gauge.driveHome(this.machine))
  jog = (direction: string, distance: number): Promise<boolean> =>
    this.act(() => this.gauge.jog(this.machine, direction, distance))

  /** Nothing when the corner could not be measured. */
  mark(): Promise<Corner | undefined> {
    return this.act(() =>
      this.attempt(
        () => this.gauge.probeCorner(this.machine),
        ({ place }) => place,
      ),
    )
  }

  /**
   * Measures the points, but for those that have their place already, and answers them all. Then the head goes home;
   * nobody has to wait for that.
   */
  measure(points: readonly ProbePoint[], onState: (index: number, state: PointState) => void): Promise<ProbePoint[]> {
    this.run = new AbortController()
    const { signal } = this.run
    const measured = this.act(async () => {
      const { gauge, machine } = this
      signal.throwIfAborted()
      this.first = points[0].head
      await gauge.begin(machine, signal)
      const result: ProbePoint[] = []
      for (const [index, point] of points.entries()) {
        if (point.place) {
          result.push(point)
          continue
        }
        onState(index, 'busy')
        const place = (await this.probe(point.head, signal)) ?? (await this.probe(point.head, signal))
        onState(index, place ? 'measured' : 'failed')
        if (!place) throw new PointFailed()
        result.push({ ...point, place })
      }
      return result
    })
    void this.rest()
    return measured
  }

  private async probe(head: Point, signal: AbortSignal): Promise<SurfacePoint | undefined> {
    signal.throwIfAborted()
    const place = await this.attempt(
      () => this.gauge.probe(this.machine, head, signal),
      (found) => found,
    )
    signal.throwIfAborted()
    return place
  }

  /** Nothing for what can't be right. */
  private async attempt<T>(measure: () => Promise<T>, placeOf: (found: T) => SurfacePoint): Promise<T | undefined> {
    const { gauge, machine } = this
    const { info, app } = machine
    const [lowest, highest] = gauge.limits(info, app.editor.page.mode).heights ?? [-Infinity, Infinity]
    try {
      const found = await measure()
      const { x, y, z } = placeOf(found)
      const isRight = [x, y, z].every(Number.isFinite) && z >= lowest && z <= highest
      if (isRight) return found
      app.log.warn('no height of a surface', z)
    } catch (error) {
      if (error instanceof Refused) throw error
      if (this.link !== machine.link || (error instanceof Error && SILENCE.test(error.message)))
        throw new MachineSilent()
      app.log.warn('a point was not measured', error)
    }
    return undefined
  }

  private rest(): Promise<void> {
    return this.inTurn(async () => {
      const { gauge, machine, first, link } = this
      this.link = undefined
      this.first = undefined
      if (!link || link !== machine.link) return
      try {
        await gauge.end(machine, first)
      } catch (error) {
        machine.app.log.error('the machine was not left as it was', error)
      }
    })
  }

  /** Ends a run as soon as the point under way lets go. */
  close(): Promise<void> {
    this.run.abort()
    return this.rest()
  }
}
