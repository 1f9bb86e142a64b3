import { logError, mainLog } from '../base/log'

/** Logs what the updater does. Users can send this log to the support. */
export function logUpdate(level: 'info' | 'warn' | 'error', entry: unknown): void {
  if (entry instanceof Error) logError(`[updater] ${level}:`, entry)
  else mainLog(`[updater] ${level}: ${entry}`, level)
}
