const KEY = 'SOFT_UPDATE_LATER_REMIND'
const REMIND_AFTER = 3 * 24 * 60 * 60 * 1000

interface LaterRemind {
  version?: string
  time?: number
}

/** The application version about which the user asked to be reminded later, and when. */
export const LaterRemindInfo = {
  get laterInfo(): LaterRemind {
    try {
      return JSON.parse(localStorage.getItem(KEY) ?? '') ?? {}
    } catch {
      return {}
    }
  },

  update(info: LaterRemind): void {
    localStorage.setItem(KEY, JSON.stringify({ ...this.laterInfo, ...info, time: Date.now() }))
  },

  /** Whether the user wants no reminder of this version yet. */
  check({ version }: LaterRemind): boolean {
    const stored = this.laterInfo
    return !!stored.version && stored.version === version && Date.now() - (stored.time ?? 0) <= REMIND_AFTER
  },
}
