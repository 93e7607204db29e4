import { appLogger } from '@/app/log/app-logger'
import type { UsedDeviceRecord, UsedDevices } from '../types'

const FILE_NAME = 'device_list.json'

interface DeviceFiles {
  /** Nothing when there is no file; fails when it cannot be read. */
  readDeviceData(name: string): Promise<UsedDevices | null | undefined>
  writeDeviceData(text: string, name: string): Promise<unknown>
}

/** Adds a record to the others; undefined when nothing changes. */
export function mergeUsedDevice(devices: UsedDevices, record: UsedDeviceRecord): UsedDevices | undefined {
  const { instanceId: key } = record
  const [model, serial] = key.split(':')
  if (!model) {
    appLogger.warn('更新设备使用记录时，未获取到有效ID', key)
    return undefined
  }
  if (!serial) {
    const isMet = Object.keys(devices).some((other) => other.startsWith(model + ':'))
    return isMet ? undefined : { ...devices, [key]: { ...devices[key], ...record } }
  }
  // What was known before the machine was met belongs to it.
  const { [model]: unmet, ...others } = devices
  return { ...others, [key]: { ...unmet, ...devices[key], ...record } }
}

/** The file of the machines that were used. Changes wait for each other, so that none is lost. */
export class UsedDeviceFile {
  private last: Promise<unknown> = Promise.resolve()

  constructor(private readonly files: DeviceFiles) {}

  /** Fails when the file cannot be read: nothing may then be written in its place. */
  async getUsedDevices(): Promise<UsedDevices> {
    return (await this.files.readDeviceData(FILE_NAME)) ?? {}
  }

  setUsedDevices(devices: UsedDevices): Promise<UsedDevices> {
    return this.change(() => devices)
  }

  addDevice(record: UsedDeviceRecord): Promise<UsedDevices> {
    return this.change((devices) => mergeUsedDevice(devices, record))
  }

  removeDevice(key: string): Promise<UsedDevices> {
    return this.change(({ [key]: _removed, ...others }) => others)
  }

  /** Writes and answers what `change` makes of the records; without a result the file stays as it is. */
  change(change: (devices: UsedDevices) => UsedDevices | undefined): Promise<UsedDevices> {
    const task = this.last.then(async () => {
      const devices = await this.getUsedDevices()
      const changed = change(devices)
      if (changed) await this.files.writeDeviceData(JSON.stringify(changed), FILE_NAME)
      return changed ?? devices
    })
    this.last = task.catch(() => undefined)
    return task
  }
}
