import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'

/** Only what goes on behind the program makes it wait that long. */
const LAST_OUTPUT_MS = 1000
const GRACE_MS = 1000

export interface ProgramOptions {
  cwd: string
  /** Ends the program and everything that it started. */
  signal: AbortSignal
  onOutput(text: string, stream: 'stdout' | 'stderr'): void
}

/**
 * Gives the exit code, which is null after a signal. What the program leaves running behind it goes on, and isn't
 * waited for, though it may hold the output open.
 */
export async function runProgram(
  command: string,
  args: readonly string[],
  { cwd, signal, onOutput }: ProgramOptions,
): Promise<number | null> {
  signal.throwIfAborted()
  // It leads a process group of its own, by which it can be ended as a whole.
  const child = spawn(command, args, {
    cwd,
    detached: true,
    stdio: ['ignore', 'pipe', 'pipe'],
    // It is for the back end, and models read what programs print.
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

/** False when none of it is left. */
function signalGroup(leader: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(-leader, signal)
  } catch {
    return false
  }
}
