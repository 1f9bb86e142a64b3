import { getDesktop } from './desktop'
import { RuntimeLogWriter } from './log-writer'

let packagedLog: RuntimeLogWriter | null = null

/** Packaged builds have no console: their log is a file. */
export function appendPackagedLog(line: string): void {
  const { app } = getDesktop()
  if (!app.isPackaged) return
  packagedLog ??= new RuntimeLogWriter(app.folder('logs'))
  packagedLog.append(line)
}

export function mainLog(text: string, level: 'info' | 'warn' | 'error' = 'info'): void {
  console[level](text)
  appendPackagedLog(text)
}

export async function flushPackagedLog(): Promise<void> {
  await packagedLog?.flush()
}
