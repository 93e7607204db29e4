import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'
import { aliases } from './scripts/aliases.ts'

// Browser tests: each starts its own host and its own browser, so files run side by side.
export default defineConfig({
  resolve: { alias: aliases },
  test: {
    include: ['e2e/**/*.e2e.ts'],
    setupFiles: ['scripts/lib/one-loopback.mjs', 'e2e/show-failure.ts'],
    testTimeout: 240_000,
    hookTimeout: 120_000,
    // What is waited for may take its time on a busy computer.
    expect: { poll: { timeout: 20_000 } },
    // A browser with its host and its machines keeps a bit more than one core busy.
    maxWorkers: Math.max(2, Math.floor(availableParallelism() * 0.75)),
    retry: 0,
  },
})
