/*
 * Asks for a text package, unpacks it, swaps it into the l10n folder and then has the texts
 * reload. Errors go to the caller, and the reload is reached only after a complete replacement.
 */
import { compareVersion } from '@/common/versions'
import type { LocalizationManager } from '@/l10n/localization-manager'
import { forThisApplication } from '../cloud/versions'
import { appLogger } from '../log/app-logger'
import { DeApi } from '../services/de-api'
import { replaceAll } from './replace-folders'
import { ResourceUpdater } from './resource-updater'

type Texts = Pick<LocalizationManager, 'version' | 'useNewerTables'>

/** Brings newer texts than the application has, and shows them at once. */
export async function updateMessages(texts: Texts): Promise<void> {
  const files = DeApi.fileHelper
  const target = `${DeApi.appDataPath}/l10n`
  const updater = new ResourceUpdater({ resId: 'lmr-l10n', dest: `${DeApi.appDataPath}/temporary/l10n` })
  if (!(await updater.check(true, texts.version, forThisApplication(), 'mockL10nVersion'))) return
  const folder = await updater.fetchFolder()
  try {
    const { version } = await files.readJSON(`${folder}/package.json`)
    // The version inside the package decides: an equal or older one is refused before the target
    // is touched.
    if (compareVersion(version, texts.version) !== 1) throw new Error(`these texts are not newer: ${version}`)
    await replaceAll(files, [{ from: folder, to: target }])
  } finally {
    // The replacement works on a copy, so the unpacked folder can go after success too.
    files.delete(folder).catch((error: unknown) => appLogger.warn('left behind', folder, error))
  }
  await texts.useNewerTables()
  appLogger.info('升级成功', texts.version)
}
