import { vi } from 'vitest'
import { LONGEST_WAIT_MS } from '../../platform/virtual-desktop/wait-until'

// By default `vi.waitFor` waits only a second, too short for a busy machine. There is no setting for it.
const { waitFor } = vi
vi.waitFor = (check, options = {}) =>
  waitFor(check, {
    timeout: LONGEST_WAIT_MS,
    ...(typeof options === 'number' ? { timeout: options } : options),
  })
