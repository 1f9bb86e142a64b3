import { defineConfig } from 'vitest/config'
import { LONGEST_WAIT_MS } from './platform/virtual-desktop/wait-until.ts'

/** Nothing takes that long on an idle machine; a busy one must not fail a test. */
const patience = {
  testTimeout: 240_000,
  hookTimeout: 240_000,
  expect: { poll: { timeout: LONGEST_WAIT_MS } },
  setupFiles: 'test/support/patience.ts',
}

export default defineConfig({
  test: {
    // What the programs log is shown only where a test failed.
    silent: 'passed-only',
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}', 'platform/**/*.test.ts'],
          globalSetup: 'test/support/temporary-folder.ts',
          ...patience,
        },
      },
      {
        // Whole programs, each file on a virtual desktop of its own. A few at a time: sound must not stutter.
        test: {
          name: 'scenario',
          include: ['test/**/*.test.ts'],
          globalSetup: 'test/support/build.ts',
          maxWorkers: '50%',
          sequence: { groupOrder: 1 },
          ...patience,
        },
      },
    ],
  },
})
