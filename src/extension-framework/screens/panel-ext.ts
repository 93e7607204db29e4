import type { PanelExt } from '@/kit'
import type { Machine } from '../machine/machine'

/** A machine as the fields of forms know it. */
export const panelExt = ({ model: { id, productID }, host }: Machine): PanelExt => ({
  id,
  config: { productID },
  appContext: host.form,
})
