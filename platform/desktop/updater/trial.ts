// A downloaded version is on trial until its windows are there. Till then the version that started it stands by, and takes
// over when it ends by a failure.
import { spawn } from 'node:child_process'
import type { Application } from '../contract'
import { InstalledVersions } from './installed-versions'

/** In the environment of a version that is on trial. */
const ON_TRIAL = 'NUV_ON_TRIAL'
/** In the environment of one that has taken over. */
const FAILED_VERSION = 'NUV_FAILED_VERSION'

/** Longer than any start takes. One that hangs would leave its user without the application. */
const LONGEST_START_MS = 300_000
/** Sent by somebody who wants the application to end. */
const REQUESTS_TO_END: readonly (string | null)[] = ['SIGTERM', 'SIGINT', 'SIGHUP', 'SIGKILL']

/** Lets the newest downloaded version run in place of this one. False when there is none that can. */
export async function startNewerVersion(app: Pick<Application, 'folder' | 'version'>): Promise<boolean> {
  const installed = new InstalledVersions(app)
  for (;;) {
    const version = await installed.newest({ olderThan: failedVersion() })
    if (!version) return false
    if (await isUpToIt(installed.launcher(version)).catch(() => false)) return true
    console.error(`Version ${version} does not start`)
    process.env[FAILED_VERSION] = version
  }
}

/** Rejects when the launcher can't even be read. */
async function isUpToIt(launcher: string): Promise<boolean> {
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

/** Whether another version takes over when this one fails. */
export const isOnTrial = () => process.env[ON_TRIAL] !== undefined && process.connected

/** From now on this version has to help itself. */
export async function endTrial(): Promise<void> {
  if (!isOnTrial()) return
  delete process.env[ON_TRIAL]
  await new Promise(resolve => process.send!('It runs', resolve))
  // The one that stood by may have left already.
  if (process.connected) process.disconnect()
}

/** The version in whose place this one runs. */
export const failedVersion = () => process.env[FAILED_VERSION]

export function forgetFailedVersion(): void {
  delete process.env[FAILED_VERSION]
}
