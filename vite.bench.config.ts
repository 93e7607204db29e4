import { readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { defineConfig } from 'vite'
import { aliases } from './scripts/aliases.ts'

const folder = resolve(import.meta.dirname, 'bench')
const names = readdirSync(folder).filter((name) => name.endsWith('.bench.ts'))

// Built as the host is, so that the measured code runs as fast as it does there.
export default defineConfig({
  resolve: { alias: aliases },
  publicDir: false,
  build: {
    ssr: true,
    outDir: '.cache/bench',
    target: 'node20',
    minify: false,
    rolldownOptions: { input: Object.fromEntries(names.map((name) => [name.slice(0, -3), resolve(folder, name)])) },
  },
})
