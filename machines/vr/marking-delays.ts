/**
 * Keeps one table of delays for the blue source and one for the red, and lets a request read,
 * change or reset them by name. Each request is checked as a whole before anything changes, so one
 * unknown name leaves both tables as they were.
 */
type Delays = Record<string, number>

interface Request {
  action: string
  data: { type: string; params?: string[] | Delays }[]
}

/** Actions that requests may name. */
export const DELAY_ACTIONS = ['infoGet', 'infoSet', 'reset']

const DEFAULTS: Delays = {
  openLaserDelay: 10,
  closeLocationDelay: 20,
  closeLaserDelay: 12,
  cornerDelay: 5,
  jumpLocationDelay: 30,
  jumpDistanceDelay: 10,
  dotLocationFinish: 8,
  laserOffJumpSpeed: 3000,
}

/** Delays for which the mirrors and each light source wait for each other. */
export class MarkingDelays {
  private readonly sources: Record<string, Delays> = { blue: { ...DEFAULTS }, red: { ...DEFAULTS } }

  obey({ action, data }: Request) {
    const areKnown = data.every(({ type, params = [] }) => {
      const names = Array.isArray(params) ? params : Object.keys(params)
      // Own keys only, so that an inherited name such as "constructor" doesn't pass as a source or
      // a delay.
      return Object.hasOwn(this.sources, type) && names.every((name) => Object.hasOwn(DEFAULTS, name))
    })
    if (!areKnown) return false
    for (const { type, params } of data) {
      // A fresh copy, because a later "infoSet" writes into this table and would otherwise change
      // DEFAULTS.
      if (action === 'reset') this.sources[type] = { ...DEFAULTS }
      else if (action === 'infoSet') Object.assign(this.sources[type], params)
    }
    if (action !== 'infoGet') return {}
    return data.map(({ type, params }) => {
      const names = params as string[]
      return { type, para: Object.fromEntries(names.map((name) => [name, this.sources[type][name]])) }
    })
  }
}
