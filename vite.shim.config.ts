import { resolve } from 'node:path'
import { defineConfig } from 'vite'

// The script that the host puts into the page: one plain file without imports, beside the host program.
export default defineConfig({
  publicDir: false,
  build: {
    outDir: 'dist/node',
    emptyOutDir: false,
    target: 'es2022',
    lib: {
      entry: resolve(import.meta.dirname, 'host/shim/main.ts'),
      formats: ['iife'],
      name: 'hostShim',
      fileName: () => 'shim.js',
    },
  },
})
