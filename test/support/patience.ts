import { vi } from 'vitest'
import { LONGEST_WAIT_MS } from '../../platform/virtual-desktop/wait-until'

// By default, `vi.waitFor` gives up after a second, which is too short on a busy machine. There is no setting
// for that.
const { waitFor } = vi
vi.waitFor = (check, options = {}) =>
  waitFor(check, {
    timeout: LONGEST_WAIT_MS,
    ...(typeof options === 'number' ? { timeout: options } : options),
  })
