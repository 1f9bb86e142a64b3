import { defineConfig } from 'vitest/config'
import { LONGEST_WAIT_MS } from './platform/virtual-desktop/wait-until.ts'

/** Timeouts that no test reaches on an idle machine, and that are long enough for a busy one. */
const patience = {
  testTimeout: 240_000,
  hookTimeout: 240_000,
  expect: { poll: { timeout: LONGEST_WAIT_MS } },
  setupFiles: 'test/support/patience.ts',
}

export default defineConfig({
  test: {
    // Shows what tests and the tested code log only for failed tests.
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
        // Scenarios run whole programs, each file on a virtual desktop of its own. Only half as many run at a
        // time as there are processors, since sound stutters on a busy machine.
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
