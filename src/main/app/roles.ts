// The same program runs as two kinds of process: the application, and its helper process for the parallel
// search.
import path from 'node:path'
import { DEALER_HELPER_ENV } from '#shared/dealer/helper-environment'

type Environment = Record<string, string | undefined>

export function isDealerHelperEnv(env: Environment): boolean {
  return Object.values(DEALER_HELPER_ENV).some(name => env[name] !== undefined)
}

/**
 * Returns the user-data folder of this process; `null` for the desktop's default, a folder with the name of
 * the application.
 */
export function resolveUserDataDir({
  isPackaged,
  env,
  appDataDir,
  isDealerHelper = isDealerHelperEnv(env),
}: {
  isPackaged: boolean
  env: Environment
  appDataDir: string
  isDealerHelper?: boolean
}): string | null {
  const { NUV_E2E_USER_DATA_DIR: given, NUV_E2E_MODE: mode } = env
  if (isDealerHelper) {
    const isShared = !given && !isPackaged
    return path.join(given || appDataDir, isShared ? 'Nuv Dev Dealer' : 'nuv-dealer-helper')
  }
  if (given) return given
  return isPackaged || mode ? null : path.join(appDataDir, 'Nuv Dev')
}
