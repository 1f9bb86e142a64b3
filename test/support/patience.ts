import { vi } from 'vitest'
import { LONGEST_WAIT_MS } from '../../platform/virtual-desktop/wait-until'

// What `vi.waitFor` waits for has one second, for which there is no setting: too little on a busy machine.
const { waitFor } = vi
vi.waitFor = (check, options = {}) =>
  waitFor(check, {
    timeout: LONGEST_WAIT_MS,
    ...(typeof options === 'number' ? { timeout: options } : options),
  })
