/*
 * Builds one extension folder into a package that borrows the shared modules from the page. They
 * stay external, so their bare names remain in the output for the page's import map to resolve.
 */
import vue from '@vitejs/plugin-vue'
import { resolve } from 'node:path'
import { defineConfig } from 'vite'
import { aliases, sharedModules } from './scripts/aliases.ts'

// Builds the package of one machine model: `EXTENSION=TK1 vite build -c vite.extension.config.ts`.
const name = process.env.EXTENSION
// Checked before the name becomes part of the input and output paths.
if (!name) throw new Error('EXTENSION names the folder in src/exts to build')
const folder = resolve(import.meta.dirname, 'src/exts', name)

/**
 * Aliases for the shared modules are taken out, because an alias would turn the bare name into a
 * file path that no longer matches `external`.
 */
export default defineConfig({
  plugins: [vue()],
  base: './',
  publicDir: false,
  resolve: { alias: aliases.filter(({ find }) => !(typeof find === 'string' && find in sharedModules)) },
  build: {
    outDir: `dist/exts/${name}`,
    target: 'es2022',
    modulePreload: false,
    cssCodeSplit: false,
    rolldownOptions: {
      input: { index: resolve(folder, 'index.ts'), deviceConfig: resolve(folder, 'deviceConfig.ts') },
      preserveEntrySignatures: 'strict',
      external: Object.keys(sharedModules),
      output: {
        entryFileNames: '[name].js',
        chunkFileNames: '[name]-[hash].js',
        // The styles get a fixed name without a hash, as the entries do; other assets keep a hash.
        assetFileNames: (asset) => (asset.names[0]?.endsWith('.css') ? 'index.css' : '[name]-[hash][extname]'),
      },
    },
  },
})
