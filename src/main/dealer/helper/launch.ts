import type { Application } from '#desktop/contract'
import type { DealerLaunchSpec } from './helper-run'

/**
 * Returns the command that starts the helper. It is the same program as the application: variables in its
 * environment make it run as the helper.
 */
export function resolveDealerLaunch(
  { executable, isPackaged }: Pick<Application, 'executable' | 'isPackaged'>,
  { NUV_DEALER_REMOTE_DEBUGGING_PORT: port = '' }: NodeJS.ProcessEnv = process.env,
): DealerLaunchSpec {
  const args = [...executable.args]
  if (!isPackaged) args.push('--dev')
  if (/^\d+$/.test(port)) args.push(`--debugging-port=${port}`)
  return { path: executable.path, args }
}
