import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'

/**
 * Time to wait for the rest of the output after the program has exited. It only takes that long if a
 * background process keeps the output open.
 */
const LAST_OUTPUT_MS = 1000
const GRACE_MS = 1000

export interface ProgramOptions {
  cwd: string
  /** Aborting this signal ends the program and everything that it has started. */
  signal: AbortSignal
  onOutput(text: string, stream: 'stdout' | 'stderr'): void
}

/**
 * Runs a program and resolves to its exit code, or to `null` when a signal has ended it. Background processes
 * that it has started aren't awaited, even if they keep its output open. They go on, unless `signal` is
 * aborted.
 */
export async function runProgram(
  command: string,
  args: readonly string[],
  { cwd, signal, onOutput }: ProgramOptions,
): Promise<number | null> {
  signal.throwIfAborted()
  // The program gets a process group of its own, to end it together with all its child processes.
  const child = spawn(command, args, {
    cwd,
    detached: true,
    stdio: ['ignore', 'pipe', 'pipe'],
    // Hide `NUV_MODEL_KEY` from the program: it is only for the back end, and the model reads the output.
    env: { ...process.env, NUV_MODEL_KEY: undefined },
  })
  let isOver = false
  for (const stream of ['stdout', 'stderr'] as const) {
    child[stream].setEncoding('utf8').on('data', text => {
      if (!isOver) onOutput(text, stream)
    })
  }
  const closed = new Promise(resolve => child.once('close', resolve))

  let groupEnded: Promise<void> | undefined
  const end = () => {
    groupEnded = endProcessGroup(child.pid!)
  }
  signal.addEventListener('abort', end, { once: true })
  try {
    const [code] = await once(child, 'exit')
    await Promise.race([closed, sleep(LAST_OUTPUT_MS)])
    await groupEnded
    return code
  } finally {
    isOver = true
    signal.removeEventListener('abort', end)
  }
}

async function endProcessGroup(leader: number): Promise<void> {
  const deadline = performance.now() + GRACE_MS
  let isLeft = signalGroup(leader, 'SIGTERM')
  while (isLeft && performance.now() < deadline) {
    await sleep(20)
    isLeft = signalGroup(leader, 0)
  }
  if (isLeft) signalGroup(leader, 'SIGKILL')
}

/** Sends a signal to all processes of a group; 0 only checks for them. Returns false when none is left. */
function signalGroup(leader: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(-leader, signal)
  } catch {
    return false
  }
}
