import type { TkExt } from '../ext'

/** Runs an action when the machine is free; otherwise the user is told why not. Answers whether it was done. */
export async function whenIdle(ext: TkExt, name: string, action: () => unknown): Promise<boolean> {
  let isDone = false
  try {
    await ext.isDeviceIdle(
      async () => {
        await action()
        isDone = true
      },
      (check) => ext.logInfo('前置检测', name, check),
    )
  } catch (error) {
    ext.logError(name, error)
  }
  return isDone
}
