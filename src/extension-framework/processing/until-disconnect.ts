import type { DeviceExt } from '../core/device-ext'

/** Ends with the task, or fails with `reason` when the machine is lost first. */
export async function untilDisconnect<T>(ext: DeviceExt, task: Promise<T>, reason: string): Promise<T> {
  let onLost!: () => void
  const lost = new Promise<never>((_, reject) => {
    onLost = () => reject(new Error(reason))
    ext.once('disconnect', onLost)
  })
  try {
    return await Promise.race([task, lost])
  } finally {
    ext.off('disconnect', onLost)
  }
}
