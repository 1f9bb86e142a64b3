// Information about processes that this process hasn't started, and ways to end them.
import { execFile } from 'node:child_process'
import { setTimeout as delay } from 'node:timers/promises'
import { promisify } from 'node:util'

/** Questions about a process are answered by `null` or false when the system gives no answer. */
export interface Processes {
  isAlive(pid: number): boolean
  commandOf(pid: number): Promise<string | null>
  startTimeOf(pid: number): Promise<number | null>
  /** Asks the process to end. */
  terminate(pid: number): void
  kill(pid: number): Promise<void>
  /** Resolves when the process has ended, or after the given time. */
  waitForEnd(pid: number, milliseconds: number): Promise<void>
}

const CHECK_MS = 20

export const systemProcesses: Processes = {
  isAlive: pid => signal(pid, 0),
  commandOf: process.platform === 'win32' ? windowsCommandOf : commandOf,
  startTimeOf: process.platform === 'win32' ? windowsStartTimeOf : startTimeOf,
  terminate: pid => void signal(pid, 'SIGTERM'),
  async kill(pid) {
    if (process.platform === 'win32') await run('taskkill', '/PID', `${pid}`, '/F')
    else signal(pid, 'SIGKILL')
  },
  async waitForEnd(pid, milliseconds) {
    const deadline = Date.now() + milliseconds
    while (signal(pid, 0) && Date.now() < deadline) await delay(CHECK_MS)
  },
}

function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, name)
  } catch {
    return false
  }
}

/** Runs a command-line tool and returns its output; an empty text when it fails. */
async function run(tool: string, ...args: string[]): Promise<string> {
  try {
    const { stdout } = await promisify(execFile)(tool, args, { timeout: 5_000, windowsHide: true })
    return stdout.trim()
  } catch {
    return ''
  }
}

async function commandOf(pid: number): Promise<string | null> {
  return (await run('ps', '-o', 'comm=', '-p', `${pid}`)) || null
}

async function startTimeOf(pid: number): Promise<number | null> {
  const elapsed = parseElapsedTime(await run('ps', '-o', 'etime=', '-p', `${pid}`))
  return elapsed === null ? null : Date.now() - elapsed
}

async function windowsCommandOf(pid: number): Promise<string | null> {
  const row = await run('tasklist', '/FI', `PID eq ${pid}`, '/FO', 'CSV', '/NH')
  return /^INFO:/i.test(row) ? null : (/"([^"]*)"/.exec(row)?.[1] ?? null)
}

async function windowsStartTimeOf(pid: number): Promise<number | null> {
  const command = `(Get-Process -Id ${pid}).StartTime.ToUniversalTime().ToString("o")`
  const time = Date.parse(await run('powershell', '-NoProfile', '-NonInteractive', '-Command', command))
  return Number.isNaN(time) ? null : time
}

/** Reads `[[days-]hours:]minutes:seconds` into milliseconds. */
export function parseElapsedTime(text: string): number | null {
  const match = /^(?:(?:(\d+)-)?(\d+):)?(\d+):(\d+)$/.exec(text.trim())
  if (!match) return null
  const [days = 0, hours = 0, minutes = 0, seconds = 0] = match.slice(1).map(part => Number(part ?? 0))
  return (((days * 24 + hours) * 60 + minutes) * 60 + seconds) * 1_000
}
