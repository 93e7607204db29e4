import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { cp, mkdir, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { compareVersion } from '@/common/versions'
import { renameOver } from './replace-file'
import { uniqueStamp } from './unique-name'

const MANIFEST = 'ext.json'

/** Puts the machine packages in place before a page reads them: first the built ones, then those that were staged. */
export async function placePackages(built: string, dataRoot: string) {
  const target = join(dataRoot, 'exts')
  const staged = join(target, 'temp')
  await mkdir(target, { recursive: true })
  for (const name of await namesIn(built)) {
    const source = join(built, name)
    if (!statSync(source).isDirectory()) await cp(source, join(target, name))
    else if (takesPlaceOf(source, join(target, name))) await replaceFolder(source, join(target, name))
  }
  for (const name of await namesIn(staged))
    if (existsSync(join(staged, name, 'index.js'))) {
      if (isOfOneFramework(join(staged, name), join(target, name)))
        await replaceFolder(join(staged, name), join(target, name))
      await rm(join(staged, name), { recursive: true, force: true })
    }
}

const namesIn = async (folder: string) => (existsSync(folder) ? readdir(folder) : [])

/** An installed package stays when an update has made it newer than the built one, and the page can still load it. */
function takesPlaceOf(built: string, installed: string) {
  if (!existsSync(join(installed, MANIFEST)) || !isOfOneFramework(built, installed)) return true
  const order = compareVersion(manifestOf(built).version, manifestOf(installed).version)
  return order === 0 ? !isCopied(built, installed) : order > 0
}

/** Two builds may bear the same version, and each page needs its own. */
const isCopied = (built: string, installed: string) =>
  readdirSync(built).every((name) => {
    const copy = join(installed, name)
    return existsSync(copy) && readFileSync(join(built, name)).equals(readFileSync(copy))
  })

/** Packages for another main version of the framework are refused when they are loaded. */
function isOfOneFramework(folder: string, installed: string): boolean {
  const [own, other] = [folder, installed].map((each) => manifestOf(each).frameworkApi.split('.')[0])
  return !other || own === other
}

function manifestOf(folder: string): { version: string; frameworkApi: string } {
  try {
    const { version = '', frameworkApi = '' } = JSON.parse(readFileSync(join(folder, MANIFEST), 'utf8'))
    return { version: String(version), frameworkApi: String(frameworkApi) }
  } catch {
    return { version: '', frameworkApi: '' }
  }
}

async function replaceFolder(source: string, target: string) {
  const copy = `${target}.${uniqueStamp()}.part`
  await cp(source, copy, { recursive: true })
  await rm(target, { recursive: true, force: true })
  await renameOver(copy, target)
}
