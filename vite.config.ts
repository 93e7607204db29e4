/*
 * Configures the page's build and development server. The shared modules are entries of their own
 * beside `index.html`, and `importMap` writes into the HTML where each can be imported from. A
 * module added to `sharedModules` must also be added to `input`, or the build stops for want of
 * its chunk.
 */
import vue from '@vitejs/plugin-vue'
import { resolve } from 'node:path'
import { defineConfig, normalizePath, type Plugin } from 'vite'
import manifest from './package.json' with { type: 'json' }
import { aliases, sharedModules } from './scripts/aliases.ts'
import { iconSprite } from './scripts/icon-sprite.ts'

const root = import.meta.dirname

/** Names the page's own copies of the shared modules, so that extension packages import these and no second ones. */
function importMap(): Plugin {
  // Set once the configuration is resolved, which happens before any HTML is transformed.
  let serving = false
  return {
    name: 'lathmere:import-map',
    configResolved(config) {
      serving = config.command === 'serve'
    },
    transformIndexHtml: {
      order: 'post',
      // When serving there is no bundle, so the names lead to the source files; in a build they
      // lead to the chunks, whose final file names are known by now.
      handler(html, { bundle }) {
        const imports: Record<string, string> = {}
        for (const [name, file] of Object.entries(sharedModules)) {
          // Module ids have forward slashes on every system, so a Windows path must be normalized
          // before it is compared.
          const entry = normalizePath(resolve(root, file))
          const chunk = Object.values(bundle ?? {}).find(
            (output) => output.type === 'chunk' && output.isEntry && output.facadeModuleId === entry,
          )
          // Stops the build, as the map would otherwise send extensions to a source path that is
          // not in the output.
          if (!serving && !chunk) throw new Error(`No entry was built for ${name}`)
          // The leading slash makes the address start at the site's root, so the page is expected
          // to be served from there.
          imports[name] = '/' + (chunk ? chunk.fileName : file)
        }
        return html.replace('<!--import-map-->', `<script type="importmap">${JSON.stringify({ imports })}</script>`)
      },
    },
  }
}

export default defineConfig({
  plugins: [vue(), iconSprite(), importMap()],
  resolve: { alias: aliases },
  define: { 'import.meta.env.VITE_WEB_VERSION': JSON.stringify(manifest.version) },
  worker: { format: 'es' },
  build: {
    outDir: 'dist/page',
    target: 'es2022',
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: {
        index: resolve(root, 'index.html'),
        vue: resolve(root, sharedModules.vue),
        common: resolve(root, sharedModules['@lathmere/common']),
        kit: resolve(root, sharedModules['@lathmere/kit']),
        framework: resolve(root, sharedModules['@lathmere/framework']),
      },
      preserveEntrySignatures: 'allow-extension',
      // It asks for Node's modules only when it runs there.
      onLog: (level, log, next) => {
        // A log that is not passed to `next` is dropped whatever its level, so other warnings that
        // mention this package vanish too.
        if (!log.message.includes('pathkit-wasm')) {
          next(level, log)
        }
      },
    },
  },
})
