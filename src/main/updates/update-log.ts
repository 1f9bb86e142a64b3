import { mainLog } from '../base/log'

/** What the updater does, for the log that users send in. */
export function logUpdate(level: 'info' | 'warn' | 'error', entry: unknown): void {
  const text = entry instanceof Error ? entry.stack || entry.message : String(entry)
  mainLog(`[updater] ${level}: ${text}`, level)
}
