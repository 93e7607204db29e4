// Brings node_modules to what the lock file says. Imports nothing but Node: it runs before anything is installed.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

// Whoever has a Node that is too old for "import.meta.dirname" must get as far as the words about it.
export const root = resolve(fileURLToPath(import.meta.url), '../../..')
export const dist = resolve(root, process.env.LATHMERE_DIST ?? 'dist')

function packagesOf(file) {
  const path = resolve(root, file)
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).packages : {}
}

function isInstalled() {
  const installed = packagesOf('node_modules/.package-lock.json')
  return Object.entries(packagesOf('package-lock.json')).every(
    ([name, { version, optional }]) => !name || optional || installed[name]?.version === version,
  )
}

/** The packages refuse all other versions, and so does npm. */
function isNodeSuitable() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  return major >= 24 || (major === 22 && minor >= 13) || (major === 20 && minor >= 19)
}

export function install() {
  if (!isNodeSuitable()) {
    console.error(`Lathmere needs Node 20.19, 22.13, or 24 and newer; this is ${process.versions.node}.`)
    process.exit(1)
  }
  if (isInstalled()) return
  console.log('Installing packages…')
  if (runNpm(['ci', '--no-audit', '--no-fund']) !== 0) {
    console.error('The packages could not be installed: see the lines above.')
    process.exit(1)
  }
}

/** Answers its status, or null when it could not be started. */
function runNpm(options) {
  const started = { cwd: root, stdio: 'inherit' }
  const { npm_execpath: npm } = process.env
  if (npm) return spawnSync(process.execPath, [npm, ...options], started).status
  // On Windows npm is a script, which only a shell runs.
  if (process.platform === 'win32') return spawnSync(`npm ${options.join(' ')}`, { ...started, shell: true }).status
  return spawnSync('npm', options, started).status
}
