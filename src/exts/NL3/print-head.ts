import { BED_SIZE, sleep } from '@lathmere/common'
import { forgetErrand, noteErrand, Unworkable, type CallTable, type Link } from '@lathmere/framework'
import { INK_INSET } from './areas'
import { askPart } from './http-api'
import type { Nl3 } from './info'
import { stationOf } from './job/ink'

const CALLS = {
  prepare: askPart('inkjet_printer', 'spit_enter'),
  spray: askPart('inkjet_printer', 'spit'),
  leave: askPart('inkjet_printer', 'spit_exit'),
  lower: { ...askPart('laser_head', 'go_to_bltouch'), data: { action: 'go_to_bltouch', waitTime: 5000 } },
} satisfies CallTable

/** The way from where the head is cleaned to where it makes room for the hand, in millimetres. */
const RETURN = 20
/** Milliseconds until it is down, and for which it sprays. */
const WAIT = { lowering: 1000, spraying: 3000 }

/** Where the ink head shows what its nozzles do. */
export type TestPlace = 'station' | 'here'

interface Drives {
  driveHead(request: { data: object }): Promise<unknown>
  headPlace(): Promise<{ y: number }>
}

/** The name of the test in the browser's note. */
export const INK_TEST = 'ink test'

/** All nozzles of the ink head spray once, onto paper. */
export function inkTest(machine: Nl3, link: Link, { driveHead, headPlace }: Drives) {
  const calls = link.calls(CALLS)

  /** The head rises, and makes room for the hand. */
  async function end(place: TestPlace): Promise<void> {
    try {
      await driveHead({ data: { z: 0 } })
      if (place === 'station') await driveHead({ data: { y: stationOf(machine.info).spit_y - RETURN } })
    } finally {
      await calls.leave()
    }
    forgetErrand(machine, INK_TEST)
  }

  return {
    end,
    async run(place: TestPlace): Promise<void> {
      const { spit_x: x, spit_y: y } = stationOf(machine.info)
      noteErrand(machine, INK_TEST, place)
      try {
        await calls.prepare()
        if (place === 'station') await driveHead({ data: { x, y } })
        else {
          const { y: here } = await headPlace()
          const isInside = here >= INK_INSET.up && here <= BED_SIZE.height - INK_INSET.down
          if (!isInside) throw new Unworkable('device.nl2.ink_area_tips')
        }
        await calls.lower()
        await sleep(WAIT.lowering)
        await calls.spray()
        await sleep(WAIT.spraying)
      } finally {
        await end(place)
      }
    },
  }
}
