import { DEALER_HELPER_ENV } from '#shared/dealer/helper-environment'
import type { ResolvedTheme } from '../../main/base/windows/appearance'

interface Launch {
  /** Path of the socket on which the application listens. */
  socketPath: string
  parentPid: number
  theme: ResolvedTheme
}

/**
 * Reads what the application passes to the helper in environment variables. `null` when they are missing or
 * invalid, because something else started this process.
 */
export function readLaunch(env: NodeJS.ProcessEnv): Launch | null {
  const socketPath = env[DEALER_HELPER_ENV.SOCKET]
  if (!socketPath) {
    console.error(`[dealer-helper] missing ${DEALER_HELPER_ENV.SOCKET} env`)
    return null
  }
  const parent = env[DEALER_HELPER_ENV.PARENT_PID]
  const parentPid = Number.parseInt(parent ?? '', 10)
  const theme = env[DEALER_HELPER_ENV.THEME] === 'dark' ? 'dark' : 'light'
  if (parentPid > 1) return { socketPath, parentPid, theme }
  console.error(`[dealer-helper] missing/invalid ${DEALER_HELPER_ENV.PARENT_PID} env:`, parent)
  return null
}
