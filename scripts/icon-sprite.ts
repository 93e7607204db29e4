import { readdir, readFile } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import type { Plugin } from 'vite'

const MODULE = 'virtual:icon-sprite'
const folder = resolve(import.meta.dirname, '../src/kit/icons')

/**
 * Joins the SVG files of the icon folder into one sprite, each file a symbol "icon-<file name>".
 * "other-names.json" lists further names under which a drawing is known.
 */
export function iconSprite(): Plugin {
  return {
    name: 'lathmere:icon-sprite',
    resolveId: (source) => (source === MODULE ? '\0' + MODULE : undefined),
    async load(id) {
      if (id !== '\0' + MODULE) return
      const files = (await readdir(folder)).filter((file) => file.endsWith('.svg')).sort()
      const symbols = await Promise.all(
        files.map(async (file) => {
          this.addWatchFile(join(folder, file))
          return toSymbol(basename(file, '.svg'), await readFile(join(folder, file), 'utf8'))
        }),
      )
      const names = join(folder, 'other-names.json')
      this.addWatchFile(names)
      const others = Object.entries<string[]>(JSON.parse(await readFile(names, 'utf8')))
      symbols.push(...others.flatMap(([name, list]) => list.map((other) => toReference(other, name))))
      return `export default ${JSON.stringify(symbols.join(''))}`
    },
    configureServer(server) {
      const refresh = (file: string) => {
        if (!file.startsWith(folder)) return
        const module = server.moduleGraph.getModuleById('\0' + MODULE)
        if (module) server.moduleGraph.invalidateModule(module)
        server.ws.send({ type: 'full-reload' })
      }
      server.watcher.on('add', refresh).on('unlink', refresh).on('change', refresh)
    },
  }
}

function toSymbol(name: string, svg: string): string {
  const [, attributes, drawing] = /<svg([^>]*)>([\s\S]*)<\/svg>/.exec(svg) ?? []
  if (!attributes) throw new Error(`${name}.svg is no SVG drawing`)
  const kept = attributes.replace(/\s(xmlns(:\w+)?|width|height)="[^"]*"/g, '')
  return `<symbol id="icon-${name}"${kept}>${drawing.replace(/\s*\n\s*/g, '')}</symbol>`
}

const toReference = (name: string, target: string): string =>
  `<symbol id="icon-${name}" viewBox="0 0 24 24"><use href="#icon-${target}" width="24" height="24" /></symbol>`
