import { logError, mainLog } from '../base/log'

/** What the updater does, for the log that users send in. */
export function logUpdate(level: 'info' | 'warn' | 'error', entry: unknown): void {
  if (entry instanceof Error) logError(`[updater] ${level}:`, entry)
  else mainLog(`[updater] ${level}: ${entry}`, level)
}
