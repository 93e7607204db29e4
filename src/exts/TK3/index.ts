import { screenPrint, tk, TK3_AREAS, TK3_OFFER, TK3_PROCESS } from '../tk'
import { version } from './ext.json'
import { look, traits } from './look'

/** Storage key of the machines whose flame alarm was switched on, by serial number. */
const ALARMED = 'tk3FlameAlarms'

export const model = tk({
  id: 'TK3',
  version,
  look,
  traits,
  isNewer: true,
  productID: 'KTW3',
  extContentId: 'lmr-tk3-ext',
  firmwareContentId: 'lmr-tk2-firmware-2.0',
  areas: TK3_AREAS,
  process: TK3_PROCESS,
  offer: TK3_OFFER,
  needsKey: true,
  frameLimit: 5000,
  on: {
    ...screenPrint,
    /** Machines leave the factory with their flame alarm off. */
    async connected(machine) {
      screenPrint.connected(machine)
      const { snCode } = machine.info
      const alarmed = JSON.parse(localStorage.getItem(ALARMED) ?? '{}')
      if (alarmed[snCode]) return
      // This setting alone wants a blank over the network too.
      await machine.driver!.set('M310', ' N4')
      localStorage.setItem(ALARMED, JSON.stringify({ ...alarmed, [snCode]: true }))
    },
  },
})
