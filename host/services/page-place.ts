import { sleep } from '@/common/timing'
import type { CreateService } from '../bridge/service'

/**
 * A page that doesn't answer any more must not keep others out for ever; photos take their time to be saved, and
 * machines to be freed.
 */
const LONGEST_FAREWELL = 20_000
/** Time for which the next host relies on what the last one knew of its pages (ms). */
const LONGEST_RESTART_MS = 60_000
/** Time in which a page begins that has been waiting (ms). */
const LONGEST_BEGIN_MS = 500
/** A page that was closed still counts as open for a moment. */
const FAREWELL_MS = 300

/** Pages of all browsers share the projects and the machines: one of them works at a time. */
export const createPagePlaceService: CreateService = ({ emit, isPageOpen, settings }) => {
  const before = settings.get('lastPage', { id: '', time: 0 })
  let holder = Date.now() - before.time < LONGEST_RESTART_MS ? before.id : ''
  let successor = ''

  /** The page that works saves what it has, makes room and loads itself anew. */
  const sendAway = () => emit('qpage', 'giveWay', undefined)

  async function isWorking(page: string): Promise<boolean> {
    if (!page || !(await isPageOpen(page))) return false
    await sleep(FAREWELL_MS)
    return isPageOpen(page)
  }

  return {
    name: 'qpage',
    methods: {
      /**
       * Whether the page may work. It keeps its place while it is loaded anew or has lost its host. One that doesn't
       * find out by itself that the application was replaced is sent away: packages that it doesn't know would damage
       * its projects.
       */
      async enter(page: string, findsUpdates = false) {
        while (holder !== page) {
          const other = holder
          const isTaken = await isWorking(other)
          if (other !== holder) continue
          if (isTaken) return false
          holder = page
        }
        if (!findsUpdates) sendAway()
        return true
      },
      /** Asks the page that works to make room. Tells whether this one has its place then. */
      async takeOver(page: string, findsUpdates = false) {
        const other = holder
        if (other === page) return true
        const latest = Date.now() + LONGEST_FAREWELL
        successor = page
        sendAway()
        while (holder === other && Date.now() < latest && (await isPageOpen(other))) await sleep(50)
        if (holder === other) holder = page
        // Until it has begun it doesn't listen.
        if (holder === page && !findsUpdates) setTimeout(sendAway, LONGEST_BEGIN_MS)
        return holder === page
      },
      /** The page has saved its work. */
      leave(page: string) {
        if (holder === page) holder = successor
      },
    },
    close: () => settings.set('lastPage', { id: holder, time: Date.now() }),
  }
}
