import { followBed, renewBedPhoto, type Reactions } from '@lathmere/framework'
import { dropStrayCloseUp, layCloseUp, outdateCloseUps } from './close-up'
import { sendFireRecords } from './fire'
import type { Hw2 } from './info'

/** Photos show the material as high as the page tells. */
async function pageChanged(machine: Hw2): Promise<void> {
  dropStrayCloseUp(machine)
  await followBed(machine)
  await layCloseUp(machine).catch((error) => machine.app.log.error('the close-up does not follow', error))
}

export const REACTIONS: Reactions<Hw2> = {
  async connected(machine) {
    await machine.driver?.greet()
    await sendFireRecords(machine)
  },
  chosen: renewBedPhoto,
  pageChanged,
  photographed: outdateCloseUps,
}
