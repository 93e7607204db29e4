/*
 * Bundles the Node programs whose source files exist into `dist/node`, with the package version
 * written in as a constant.
 */
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { defineConfig } from 'vite'
import manifest from './package.json' with { type: 'json' }
import { aliases } from './scripts/aliases.ts'

// The programs that run on Node; the host starts those of the kit by itself.
const programs = {
  host: 'host/main.ts',
  'kit-worker': 'host/kit/worker.ts',
  machines: 'machines/main.ts',
}

/**
 * Run this before the shim build: Vite empties `dist/node` here by default, which would delete
 * `shim.js`. Keys become file names, so `kit-worker` gives `kit-worker.js`; an absent source is
 * dropped without an error.
 */
export default defineConfig({
  resolve: { alias: aliases },
  publicDir: false,
  define: { 'process.env.LATHMERE_VERSION': JSON.stringify(manifest.version) },
  build: {
    ssr: true,
    outDir: 'dist/node',
    target: 'node20',
    sourcemap: true,
    minify: false,
    rolldownOptions: {
      input: Object.fromEntries(
        Object.entries(programs)
          .map(([name, file]) => [name, resolve(import.meta.dirname, file)])
          .filter(([, file]) => existsSync(file!)),
      ),
      output: { entryFileNames: '[name].js', chunkFileNames: 'chunks/[name]-[hash].js' },
    },
  },
})
