import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { aliases } from './scripts/aliases.ts'
import { iconSprite } from './scripts/icon-sprite.ts'

// Newer Node has a `localStorage` of its own, which would take the place of the page's.
const withoutStorage = '--no-experimental-webstorage'

export default defineConfig({
  plugins: [vue(), iconSprite()],
  resolve: { alias: aliases },
  test: {
    name: 'unit',
    include: ['{src,host,machines,scripts}/**/*.test.ts'],
    setupFiles: ['scripts/lib/one-loopback.mjs'],
    execArgv: process.allowedNodeEnvironmentFlags.has(withoutStorage) ? [withoutStorage] : [],
    // What is waited for may take its time on a busy computer.
    testTimeout: 240_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } },
    // Its style sheets are no modules for Node.
    server: { deps: { inline: ['vant'] } },
  },
})
