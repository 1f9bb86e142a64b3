import path from 'node:path'
import { pathToFileURL } from 'node:url'

/**
 * Settles when there is a local back end, which this process has joined. Without one the application opens all the same,
 * and tells its user the reason, which is given then.
 */
export async function bringLocalBackend(applicationFolder: string): Promise<string | undefined> {
  const script = path.join(applicationFolder, 'scripts/local-backend.mjs')
  const { joinLocalBackend } = await import(/* @vite-ignore */ pathToFileURL(script).href)
  return joinLocalBackend().then(
    () => undefined,
    (error: { reason: string }) => error.reason,
  )
}
