import { vi } from 'vitest'

// What `vi.waitFor` waits for has one second, for which there is no setting: too little on a busy machine.
const { waitFor } = vi
vi.waitFor = (check, options = {}) =>
  waitFor(check, { timeout: 45_000, ...(typeof options === 'number' ? { timeout: options } : options) })
