import type { TkExt } from '../ext'

/** Runs an action when the machine is free; otherwise the user is told why not. Answers whether it was done. */
export async function whenIdle(ext: TkExt, name: string, action: () => unknown): Promise<boolean> {
  const progress = { hasBegun: false, isDone: false }
  try {
    await ext.isDeviceIdle(
      async () => {
        progress.hasBegun = true
        await action()
        progress.isDone = true
      },
      (check) => ext.logInfo('前置检测', name, check),
    )
  } catch (error) {
    ext.logError(name, error)
    // A connection that is lost meanwhile is told anyway.
    if (!progress.hasBegun && ext.connected) ext.message.error('device.process.request_status_fail')
  }
  return progress.isDone
}
