import type { App } from '@lathmere/framework'
import { computed, shallowRef } from 'vue'
import { optionOf, type OwnPen } from './pens'

type OwnPens = Readonly<Record<string, OwnPen>>

const FILE = 'user_define_brush.json'
/** Pens of other makers may damage the machine: the user has to say that he takes that on himself. */
const PERMISSION = 'usePermission'

/** The pens that the user has described on this phone, the newest first. */
function createPenStore({ files, log, showToast }: App) {
  const pens = shallowRef<OwnPens>()
  const isAllowed = shallowRef(localStorage.getItem(PERMISSION) === 'true')
  let reading: Promise<OwnPens> | undefined
  let written: Promise<unknown> = Promise.resolve()

  /** A damaged file is set aside by whoever reads it. One that can't be read now must not be written over. */
  const read = () => {
    reading ??= files.readDeviceData<OwnPens>(FILE).then(
      (found) => {
        pens.value = found ?? {}
        return pens.value
      },
      (error) => {
        reading = undefined
        throw error
      },
    )
    return reading
  }

  async function change(next: (pens: OwnPens) => OwnPens): Promise<void> {
    try {
      await read()
      const text = JSON.stringify(next(pens.value!))
      // Elements keep copies of their pens, which can't be made of a form's reactive values.
      pens.value = JSON.parse(text)
      written = written.catch(() => undefined).then(() => files.writeDeviceData(text, FILE))
      await written
    } catch (error) {
      log.error('the pens were not written', error)
      showToast('mobile.common.save_fail', 'error')
    }
  }

  read().catch((error) => log.warn('the pens were not read', error))

  return {
    read,
    /** Nothing until they were read. */
    get pens() {
      return pens.value
    },
    /** The pens that may be chosen. */
    options: computed(() =>
      isAllowed.value ? Object.entries(pens.value ?? {}).map(([id, pen]) => optionOf(id, pen)) : [],
    ),
    get isAllowed() {
      return isAllowed.value
    },
    set isAllowed(isOn) {
      isAllowed.value = isOn
      localStorage.setItem(PERMISSION, String(isOn))
    },
    /** A new one comes before the others. */
    save: (id: string, pen: OwnPen) => change((pens) => (id in pens ? { ...pens, [id]: pen } : { [id]: pen, ...pens })),
    remove: (id: string) => change(({ [id]: _removed, ...others }) => others),
  }
}
export type PenStore = ReturnType<typeof createPenStore>

const stores = new WeakMap<App, PenStore>()

export function penStore(app: App): PenStore {
  const store = stores.get(app) ?? createPenStore(app)
  stores.set(app, store)
  return store
}
