// When the main process has crashed, its runtime program may still be running, with the microphone open and
// the hotkeys registered. It is ended before the next one starts, but only if the process surely is that
// program.
import {
  logPidFile,
  type RuntimePidRecord,
  readRuntimePidFile,
  removeRuntimePidFile,
  runtimePidFilePath,
} from './pid-file'
import { type Processes, systemProcesses } from './processes'

const TERM_GRACE_MS = 500
const KILL_GRACE_MS = 100
const START_TIME_TOLERANCE_MS = 10_000

export interface RuntimeReclaimResult {
  reclaimed: boolean
  pid: number | null
  reason: 'no-pidfile' | 'already-dead' | 'not-nuv-runtime' | 'unverified-start-time' | 'killed'
}

export async function reclaimStaleRuntime(
  userDataFolder: string,
  processes: Processes = systemProcesses,
): Promise<RuntimeReclaimResult> {
  const file = runtimePidFilePath(userDataFolder)
  const record = readRuntimePidFile(file)
  const reason = record ? await examine(record, processes) : 'no-pidfile'
  if (record && reason === 'killed') await terminateProcess(record.pid, processes)
  // Keep the pid file if the process couldn't be identified. The next runtime program overwrites the file.
  if (reason !== 'unverified-start-time') removeRuntimePidFile(file)
  return { reclaimed: reason === 'killed', pid: record?.pid ?? null, reason }
}

async function examine(
  { pid, startedAt }: RuntimePidRecord,
  processes: Processes,
): Promise<RuntimeReclaimResult['reason']> {
  if (!processes.isAlive(pid)) return 'already-dead'
  const command = await processes.commandOf(pid)
  if (!command || !isRuntimeCommand(command)) {
    logPidFile(`skipping kill of pid ${pid}: not nuv-runtime (comm=${command})`)
    return 'not-nuv-runtime'
  }
  const startTime = await processes.startTimeOf(pid)
  if (startTime === null || !isStartTimeMatch(startTime, startedAt)) {
    const live = startTime === null ? 'unknown' : new Date(startTime).toISOString()
    logPidFile(
      `refusing to kill pid ${pid}: start time unverified (recorded=${startedAt}, live=${live}) — leaving pidfile in place`,
    )
    return 'unverified-start-time'
  }
  logPidFile(`reclaiming stale runtime pid=${pid} comm=${command}`)
  return 'killed'
}

/**
 * Tells whether a command is the runtime program. The program names its process "nuv-runtime", however it was
 * started.
 */
export function isRuntimeCommand(command: string): boolean {
  const name = command.split(/[/\\]/).at(-1) ?? ''
  return name.toLowerCase().includes('nuv-runtime')
}

/**
 * Compares the start time of a process with the recorded one. Returns false when the recorded text isn't a
 * time.
 */
export function isStartTimeMatch(startTime: number, recorded: string): boolean {
  return Math.abs(startTime - Date.parse(recorded)) <= START_TIME_TOLERANCE_MS
}

async function terminateProcess(pid: number, processes: Processes): Promise<void> {
  processes.terminate(pid)
  await processes.waitForEnd(pid, TERM_GRACE_MS)
  if (!processes.isAlive(pid)) return
  logPidFile(`pid ${pid} still alive after SIGTERM; force killing`)
  await processes.kill(pid)
  await processes.waitForEnd(pid, KILL_GRACE_MS)
}
