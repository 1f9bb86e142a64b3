// Protects the console: when its output pipe is closed, logging must not throw into the code that logs.
import { inspect } from 'node:util'
import { appendDevLogFile } from './dev-log'

const METHODS = ['debug', 'log', 'info', 'warn', 'error'] as const
const INSTALLED = Symbol.for('nuv.safeConsoleInstalled')
const BROKEN_PIPE_CODES = new Set(['EPIPE', 'ENOTCONN', 'ECONNRESET'])

type ConsoleMethod = (typeof METHODS)[number]

export interface SafeConsoleOptions {
  /** True in packaged builds: nothing is printed, since they have no console. */
  silence: boolean
  console?: Pick<Console, ConsoleMethod>
  streams?: Pick<NodeJS.WriteStream, 'on'>[]
  writeFailure?: typeof writeConsoleFailure
}

export function installSafeConsole({
  silence,
  console: target = console,
  streams = [process.stdout, process.stderr],
  writeFailure = writeConsoleFailure,
}: SafeConsoleOptions): void {
  if (INSTALLED in target) return
  Object.defineProperty(target, INSTALLED, { value: true })

  for (const stream of streams) {
    stream.on('error', (error: NodeJS.ErrnoException) => {
      if (!BROKEN_PIPE_CODES.has(error.code ?? '')) writeFailure('error', ['stdio stream error'], error)
    })
  }
  for (const method of METHODS) target[method] = silence ? () => {} : guarded(target, method, writeFailure)
}

function guarded(
  target: Pick<Console, ConsoleMethod>,
  method: ConsoleMethod,
  writeFailure: typeof writeConsoleFailure,
) {
  const original = target[method].bind(target)
  return (...values: unknown[]) => {
    try {
      original(...values)
    } catch (error) {
      writeFailure(method, values, error)
    }
  }
}

export function writeConsoleFailure(method: string, values: unknown[], error: unknown): void {
  const logged = values.map(readable).join(' ')
  appendDevLogFile(
    `[${new Date().toISOString()}] [console.${method}] ${logged}\n[console.write-failed] ${readable(error)}\n`,
  )
}

function readable(value: unknown): string {
  if (typeof value === 'string') return value
  try {
    if (value instanceof Error) {
      return `${value.name}: ${value.message}${value.stack ? `\n${value.stack}` : ''}`
    }
    return inspect(value, { depth: 5, colors: false, breakLength: Number.POSITIVE_INFINITY })
  } catch {
    return String(value)
  }
}
