// Builds everything that runs: the page, the Node programs and one package for each machine model.
// `node scripts/build.mjs page node exts` builds only what is named.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { build } from 'vite'

const root = resolve(import.meta.dirname, '..')
const wanted = process.argv.slice(2)
const wants = (part) => !wanted.length || wanted.includes(part)
const run = (configFile) => build({ root, configFile: resolve(root, configFile), logLevel: 'warn' })

/** A model's folder has its entry and its `ext.json`; folders without one hold a family's shared code. */
function extensionNames() {
  const folder = resolve(root, 'src/exts')
  return existsSync(folder) ? readdirSync(folder).filter((name) => existsSync(resolve(folder, name, 'ext.json'))) : []
}

if (wants('page')) await run('vite.config.ts')
if (wants('node')) {
  await run('vite.host.config.ts')
  await run('vite.shim.config.ts')
}
if (wants('exts')) {
  for (const name of extensionNames()) {
    process.env.EXTENSION = name
    await run('vite.extension.config.ts')
    const manifest = readFileSync(resolve(root, 'src/exts', name, 'ext.json'), 'utf8')
    writeFileSync(resolve(root, 'dist/exts', name, 'ext.json'), manifest)
  }
}
