import { appLogger } from '../log/app-logger'

/** Functions of the host's file service that the updates need. */
interface UpdateFiles {
  exists(path: string): Promise<boolean>
  copy(from: string, to: string): Promise<unknown>
  rename(from: string, to: string): Promise<unknown>
  delete(path: string): Promise<unknown>
}

export interface Replacement {
  from: string
  to: string
}

/**
 * Puts files or folders in the place of others, all of them or none. Each is copied beside its target first, so that
 * only quick renames can leave the application in between.
 */
export async function replaceAll(files: UpdateFiles, replacements: Replacement[]): Promise<void> {
  const undo: (() => Promise<unknown>)[] = []
  const fresh = (path: string) => path + '.new'
  const old = (path: string) => path + '.old'
  const remove = async (path: string) => {
    if (await files.exists(path)) await files.delete(path)
  }
  try {
    for (const { from, to } of replacements) {
      await remove(fresh(to))
      await files.copy(from, fresh(to))
    }
    for (const { to } of replacements) {
      if (await files.exists(to)) {
        await remove(old(to))
        await files.rename(to, old(to))
        undo.push(() => files.rename(old(to), to))
      }
      await files.rename(fresh(to), to)
      undo.push(() => files.delete(to))
    }
  } catch (error) {
    for (const step of undo.reverse()) await step()
    await cleanUp(fresh)
    throw error
  }
  await cleanUp(old)

  async function cleanUp(path: (target: string) => string) {
    for (const { to } of replacements)
      await remove(path(to)).catch((error) => appLogger.warn('left behind after an update', path(to), error))
  }
}
