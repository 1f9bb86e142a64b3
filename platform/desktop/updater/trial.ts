// A downloaded version is on trial until its windows are open. Until then, the version that has started it
// waits, and takes over if the new one fails.
import { spawn } from 'node:child_process'
import type { Application } from '../contract'
import { InstalledVersions } from './installed-versions'

/** Environment variable that marks a version on trial. */
const ON_TRIAL = 'NUV_ON_TRIAL'
/** Environment variable that tells the version that takes over which newer version has failed. */
const FAILED_VERSION = 'NUV_FAILED_VERSION'

/** A version that takes longer to start has hung. It is ended, so that an older one can take over. */
const LONGEST_START_MS = 300_000
/** Signals that end the application on request. They don't count as a failure of the version. */
const REQUESTS_TO_END: readonly (string | null)[] = ['SIGTERM', 'SIGINT', 'SIGHUP', 'SIGKILL']

/** Starts the newest downloaded version in place of this one. Resolves to false when none can run. */
export async function startNewerVersion(app: Pick<Application, 'folder' | 'version'>): Promise<boolean> {
  const installed = new InstalledVersions(app)
  for (;;) {
    const version = await installed.newest({ olderThan: failedVersion() })
    if (!version) return false
    if (await runOnTrial(installed.launcher(version)).catch(() => false)) return true
    console.error(`Version ${version} does not start`)
    process.env[FAILED_VERSION] = version
  }
}

/**
 * Starts a version. Resolves to true when its windows are open, or when it has ended on request or without an
 * error; to false when it has failed or its launcher is missing. Rejects when the launcher can't be read.
 */
async function runOnTrial(launcher: string): Promise<boolean> {
  const version = spawn(launcher, process.argv.slice(2), {
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    env: { ...process.env, [ON_TRIAL]: '1' },
    timeout: LONGEST_START_MS,
    killSignal: 'SIGALRM',
  })
  return new Promise(resolve => {
    version.once('message', () => resolve(true))
    version.once('exit', (code, signal) => resolve(code === 0 || REQUESTS_TO_END.includes(signal)))
    version.once('error', () => resolve(false))
  })
}

/** Whether this version is on trial: another version takes over if this one fails. */
export const isOnTrial = () => process.env[ON_TRIAL] !== undefined && process.connected

/** Ends the trial of this version: from now on, no other version takes over if it fails. */
export async function endTrial(): Promise<void> {
  if (!isOnTrial()) return
  delete process.env[ON_TRIAL]
  await new Promise(resolve => process.send!('It runs', resolve))
  // Close the connection to the version that was waiting, unless that has already exited.
  if (process.connected) process.disconnect()
}

/** The newer version that has failed to start and is replaced by this one; undefined if there is none. */
export const failedVersion = () => process.env[FAILED_VERSION]

export function forgetFailedVersion(): void {
  delete process.env[FAILED_VERSION]
}
