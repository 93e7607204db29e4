/*
 * Starts a ZZ1 with a firmware port and routes that lead to the given accessories. What the
 * accessories report is passed on over the machine's own socket as JSON, beside its plain state
 * words.
 */
import { type Accessories, passageTo } from '../../machines/accessories/accessories'
import { httpLink } from '../../machines/device'
import { createFirmwareDoor } from '../../machines/firmware-door'
import { startZz1 } from './machine'

/** The made-up machine with a dongle, and the accessories in its reach. */
export function startWithAccessories(address: string, accessories: Accessories) {
  return startZz1(address, (machine) => {
    const door = createFirmwareDoor(machine, { accessories })
    const tell = (type: string, info: string) => machine.say(JSON.stringify({ module: 'PERIPHERAL', type, info }))
    // A report comes without a type, so it is sent with an empty one; 'link' brings its own.
    accessories.on('report', (line) => tell('', line))
    accessories.on('link', tell)
    return {
      panel: { troubles: door.troubles },
      links: { firmware: httpLink(8087, door.handler) },
      routes: {
        ...door.parts,
        ...passageTo(accessories),
        'POST /config/set': () => ({}),
        'GET /packages': () => [
          { contentId: 'lmr-zz1-firmware', contentVersion: machine.version },
          ...accessories.firmware,
        ],
      },
    }
  })
}
