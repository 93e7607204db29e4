import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { aliases } from './scripts/aliases.ts'
import { iconSprite } from './scripts/icon-sprite.ts'

export default defineConfig({
  plugins: [vue(), iconSprite()],
  resolve: { alias: aliases },
  test: {
    name: 'unit',
    include: ['{src,host,machines,scripts}/**/*.test.ts'],
    // What is waited for may take its time on a busy computer.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } },
    // Its style sheets are no modules for Node.
    server: { deps: { inline: ['vant'] } },
  },
})
