import { openDB } from 'idb'
import { withTimeout } from '@/common/timing'
import type { UsedDevices } from '../types'
import type { UsedDeviceFile } from './used-devices'

const DATABASE = 'lathmere'
const STORE = 'DeviceConnectHistory'
const MOVED_KEY = 'USED_DEVICES_MOVED'
const OPENING_TIME = 3000

/** Moves what older versions kept in the page's database into the file, once. Newer records of the file win. */
export async function moveLegacyDevices(file: UsedDeviceFile): Promise<void> {
  if (localStorage.getItem(MOVED_KEY)) return
  const devices = await withTimeout(readLegacyDevices, OPENING_TIME)
  if (Object.keys(devices).length) await file.change((present) => ({ ...devices, ...present }))
  localStorage.setItem(MOVED_KEY, 'true')
}

async function readLegacyDevices(): Promise<UsedDevices> {
  // Opening a database that is not there would make one.
  const names = (await indexedDB.databases()).map(({ name }) => name)
  if (!names.includes(DATABASE)) return {}
  const database = await openDB(DATABASE)
  try {
    if (!database.objectStoreNames.contains(STORE)) return {}
    const { key: _key, ...devices } = (await database.get(STORE, STORE)) ?? {}
    return devices
  } finally {
    database.close()
  }
}
