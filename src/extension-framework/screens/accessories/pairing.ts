import { onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { sleep } from '@/common/timing'
import type { ListedAccessory } from '../../accessories/records'
import type { Accessories } from '../../accessories/reports'
import type { Machine } from '../../machine/machine'

/** Time that the dongle needs to take up a new accessory, and again to list it (ms). */
const SETTLING_MS = 500

/** Links an accessory in place of the one of its kind. Answers whether the dongle then lists it. */
async function linkInPlace(accessories: Accessories, { id, kind }: ListedAccessory): Promise<boolean> {
  const ofKind = async () => (await accessories.list())?.find((one) => one.kind === kind)
  const before = await ofKind()
  if (before) await accessories.forget(before.id)
  if (!(await accessories.link(id))) return false
  await sleep(SETTLING_MS)
  await accessories.refresh()
  await sleep(SETTLING_MS)
  return !!(await ofKind())
}

/** Finds accessories that wait for a machine, for as long as the caller lives, and links one of them. */
export function usePairing(machine: Machine, onLinked: (accessory: ListedAccessory) => void) {
  const { app } = machine
  const accessories = machine.driver!.accessories!
  const found = shallowRef<readonly ListedAccessory[]>([])
  const isSearching = ref(false)
  /** The one that is being linked. */
  const current = ref<string>()
  const failed = reactive(new Set<string>())
  let isOver = false

  async function search(): Promise<void> {
    if (isSearching.value) return
    isSearching.value = true
    try {
      found.value = await accessories.find()
    } catch (error) {
      app.log.error('accessories were not found', error)
    } finally {
      isSearching.value = false
    }
  }

  const scan = (isOn: boolean) =>
    accessories.scan(isOn).catch((error) => app.log.error('the search for accessories', isOn, error))
  void scan(true).then(() => (isOver ? undefined : search()))
  onScopeDispose(() => {
    isOver = true
    void scan(false)
  })

  const isLinked = ({ id, kind }: ListedAccessory) => {
    const held = machine.info[kind]
    return !!held?.isConnected && held.id === id
  }
  /** A machine has one of each kind. */
  const isTaken = ({ id, kind }: ListedAccessory) => {
    const held = machine.info[kind]
    return !!held?.isConnected && held.id !== id
  }

  async function link(accessory: ListedAccessory): Promise<void> {
    if (current.value || isLinked(accessory) || isTaken(accessory)) return
    const { id } = accessory
    current.value = id
    failed.delete(id)
    const isDone = await linkInPlace(accessories, accessory).catch((error) =>
      app.log.error('an accessory was not linked', error),
    )
    current.value = undefined
    // Whoever has lost the machine knows why.
    if (!machine.driver) return
    if (isDone) onLinked(accessory)
    else failed.add(id)
  }

  return { found, isSearching, current, failed, search, link, isLinked, isTaken }
}
