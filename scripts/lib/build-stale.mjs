// Builds again only the parts whose sources are newer than what was built from them.
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { dist, root } from './install.mjs'

const shared = [
  'package-lock.json',
  'scripts/aliases.ts',
  'scripts/build.mjs',
  'src/common',
  'src/geometry',
  'src/workers',
]
const SOURCES = {
  page: [...shared, 'index.html', 'public', 'vite.config.ts', 'src'],
  node: [...shared, 'host', 'machines', 'vite.host.config.ts', 'vite.shim.config.ts'],
  exts: [...shared, 'vite.extension.config.ts', 'src/exts', 'src/kit', 'src/extension-framework'],
}

function newest(path) {
  if (!existsSync(path) || /\.test\.ts$/.test(path)) return 0
  const found = statSync(path)
  if (!found.isDirectory()) return found.mtimeMs
  // A folder's own time tells of files that were taken away.
  return Math.max(found.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))))
}

/** `parts` are of page, node and exts. */
export function buildStale(parts) {
  const stamps = join(dist, '.built')
  const stale = parts.filter((part) => {
    const stamp = join(stamps, part)
    const built = existsSync(stamp) ? statSync(stamp).mtimeMs : 0
    return SOURCES[part].some((source) => newest(resolve(root, source)) > built)
  })
  for (const part of stale) {
    const started = new Date()
    console.log(`Building ${part}…`)
    rmSync(join(stamps, part), { force: true })
    const { status } = spawnSync(process.execPath, ['scripts/build.mjs', part], { cwd: root, stdio: 'inherit' })
    if (status) process.exit(status)
    mkdirSync(stamps, { recursive: true })
    writeFileSync(join(stamps, part), '')
    // What changed while it was built counts as newer.
    utimesSync(join(stamps, part), started, started)
  }
}
