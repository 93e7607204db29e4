import { resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')

/** The modules that the page and the extension packages share through the import map. */
export const sharedModules = {
  vue: 'src/start/shared-vue.ts',
  '@lathmere/common': 'src/common/index.ts',
  '@lathmere/kit': 'src/kit/index.ts',
  '@lathmere/framework': 'src/extension-framework/index.ts',
}

export const aliases = [
  // The tracer's image loader: half a megabyte that we never call.
  { find: /^jimp$/, replacement: resolve(root, 'src/workers/algorithms/no-image-loader.ts') },
  { find: /^@\//, replacement: resolve(root, 'src') + '/' },
  ...Object.entries(sharedModules)
    .filter(([name]) => name !== 'vue')
    .map(([name, file]) => ({ find: name, replacement: resolve(root, file) })),
]
