/*
 * Follows the head's place and lets the user mark places with the machine's button. Reports enter
 * through `read`, which updates the machine's place or passes a marked one on to the running
 * `markPoints`. The two share `marking`, which is set only while a marking runs, so at other times
 * marked places go nowhere.
 */
import { PROCESSING_EVENT, toFixedNumber } from '@lathmere/common'
import { forgetErrand, noteErrand, type CallTable, type Link, type Report } from '@lathmere/framework'
import type { Nl3, Place } from './info'

const CALLS = {
  /** Has the machine tell where its head is, from then on. */
  followHead: {
    url: '/peripheral/position',
    method: 'post',
    data: { aix: 'auto_open', datatype: 'absolute', interval: '500' },
  },
  /** Its button then tells a place, and starts nothing. */
  listenToButton: { url: '/peripheral/calibrate_area', method: 'post', data: { action: 'enter' } },
  freeButton: { url: '/peripheral/calibrate_area', method: 'post', data: { action: 'exit' } },
} satisfies CallTable

/** The name of marking in the browser's note. */
export const MARKING = 'marking'

function placeIn({ info }: Report): Place | undefined {
  const { x, y } = (typeof info === 'string' ? {} : info) as Record<string, unknown>
  return typeof x === 'number' && typeof y === 'number' ? { x: toFixedNumber(x, 1), y: toFixedNumber(y, 1) } : undefined
}

/** Where the red cross is, and the places that the user marks with it. */
export function headPlaces(machine: Nl3, link: Link, headPlace: () => Promise<Place>) {
  const calls = link.calls(CALLS)
  let marking: { tell(place: Place): void; end(): void } | undefined

  // The note goes only after the machine has answered; when the call fails, it stays.
  async function freeButton(): Promise<void> {
    await calls.freeButton()
    forgetErrand(machine, MARKING)
  }

  return {
    freeButton,
    async follow(): Promise<void> {
      try {
        await calls.followHead()
        machine.update({ place: await headPlace() })
      } catch (error) {
        machine.host.log.warn('nobody knows where the head is', error)
      }
    },
    // A MODE_REPORT just moves the shown place, while a MODE_CHANGE counts as a mark. Either needs
    // numbers for both x and y.
    read(report: Report): void {
      const place = report.module === 'LASER_HEAD' ? placeIn(report) : undefined
      if (place && report.type === 'MODE_REPORT') machine.update({ place })
      if (place && report.type === 'MODE_CHANGE') marking?.tell(place)
      const isElsewhere = report.module === 'STATUS_CONTROLLER' && report.type === PROCESSING_EVENT.IDLE
      if (isElsewhere || !machine.info.hasKey) marking?.end()
    },
    async markPoints(tell: (place: Place) => void, signal: AbortSignal): Promise<void> {
      const over = AbortSignal.any([signal, link.closed])
      await freeButton()
      const ended = new Promise<void>((end) => {
        // Set before the button is switched over, so that a place told during that request is not
        // lost.
        marking = { tell, end }
        // A signal that is already aborted fires no event any more, and the wait would never end.
        if (over.aborted) end()
        over.addEventListener('abort', () => end(), { once: true })
      })
      try {
        noteErrand(machine, MARKING)
        await calls.listenToButton()
        await ended
      } finally {
        marking = undefined
        // On a closed link the button cannot be freed, so the note is kept.
        if (!link.closed.aborted) await freeButton()
      }
    },
  }
}
