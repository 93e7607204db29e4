import { tk, TK1_AREAS, TK1_OFFER, TK1_PROCESS } from '../tk'
import { version } from './ext.json'
import { look, traits } from './look'

export const model = tk({
  id: 'TK1',
  version,
  look,
  traits,
  productID: 'PDX1',
  extContentId: 'lmr-tk1-ext',
  firmwareContentId: 'lmr-tk1-firmware',
  areas: TK1_AREAS,
  process: TK1_PROCESS,
  offer: TK1_OFFER,
})
