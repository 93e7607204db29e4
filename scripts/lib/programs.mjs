// Finds programs of the system; on Debian as root it can install them.
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export const isDebian = existsSync('/etc/debian_version')

/** Looks for any of the names on the search path, then at places of its own. */
export function findProgram(names, places = []) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  const candidates = [...folders.flatMap((folder) => names.map((name) => join(folder, name))), ...places]
  return candidates.find((path) => existsSync(path))
}

/** Does nothing where it can't: whoever needs the programs looks for them afterwards. */
export function installPackages(title, ...packages) {
  if (!isDebian || process.getuid?.() !== 0) return
  console.log(`Installing ${title} from the system’s packages…`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const apt = (...options) => spawnSync('apt-get', options, { stdio: ['ignore', 'ignore', 'inherit'], env })
  apt('update', '-q')
  apt('install', '-y', '-q', '--no-install-recommends', ...packages)
}
