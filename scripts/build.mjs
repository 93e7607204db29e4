// Builds everything that runs: the page, the Node programs and one package for each machine model.
// `node scripts/build.mjs page node exts` builds only what is named. The environment variable LATHMERE_DIST names
// another folder of the project than "dist", so that a build does not disturb what runs from there.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { build } from 'vite'

const root = resolve(import.meta.dirname, '..')
const dist = resolve(root, process.env.LATHMERE_DIST ?? 'dist')
const wanted = process.argv.slice(2)
const wants = (part) => !wanted.length || wanted.includes(part)
const run = (configFile, folder) =>
  build({ root, configFile: resolve(root, configFile), logLevel: 'warn', build: { outDir: resolve(dist, folder) } })

/** A model's folder has its entry and its `ext.json`; folders without one hold a family's shared code. */
function extensionNames() {
  const folder = resolve(root, 'src/exts')
  return existsSync(folder) ? readdirSync(folder).filter((name) => existsSync(resolve(folder, name, 'ext.json'))) : []
}

if (wants('page')) await run('vite.config.ts', 'page')
if (wants('node')) {
  await run('vite.host.config.ts', 'node')
  await run('vite.shim.config.ts', 'node')
}
if (wants('exts')) {
  // The table of all models lies beside the packages, so that both can be updated apart from the application.
  mkdirSync(resolve(dist, 'exts'), { recursive: true })
  const table = readFileSync(resolve(root, 'src/exts/table.json'), 'utf8')
  writeFileSync(resolve(dist, 'exts/index.js'), `export default ${table}`)
  for (const name of extensionNames()) {
    process.env.EXTENSION = name
    await run('vite.extension.config.ts', `exts/${name}`)
    const manifest = readFileSync(resolve(root, 'src/exts', name, 'ext.json'), 'utf8')
    writeFileSync(resolve(dist, 'exts', name, 'ext.json'), manifest)
  }
}
