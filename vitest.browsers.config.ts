import { defineConfig } from 'vitest/config'
import { aliases } from './scripts/aliases.ts'

// The same short way through the application in browsers that the other tests can't drive.
export default defineConfig({
  resolve: { alias: aliases },
  test: { include: ['e2e/browsers/*.test.ts'], testTimeout: 120_000, hookTimeout: 120_000 },
})
