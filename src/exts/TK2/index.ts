import { compareVersion } from '@lathmere/common'
import { screenPrint, tk, TK2_AREAS, TK2_OFFER, TK2_PROCESS } from '../tk'
import { version } from './ext.json'
import { look, traits } from './look'

/** Last firmware that does not tell over the network when the head has arrived. */
const LAST_SILENT_FIRMWARE = '40.31.008'
const confirmsMoves = ({ type, version: firmware }: { type?: string; version: string }) =>
  type !== 'WIFI' || compareVersion(firmware, LAST_SILENT_FIRMWARE) > 0

export const model = tk({
  id: 'TK2',
  version,
  look,
  traits,
  isNewer: true,
  productID: 'KTW2',
  extContentId: 'lmr-tk2-ext',
  firmwareContentId: 'lmr-tk2-firmware',
  areas: TK2_AREAS,
  process: TK2_PROCESS,
  offer: TK2_OFFER,
  on: screenPrint,
  frameLimit: 5000,
  staysDark: true,
  confirmsMoves,
})
