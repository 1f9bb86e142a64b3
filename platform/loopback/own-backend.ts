import path from 'node:path'
import { pathToFileURL } from 'node:url'

/**
 * Settles when there is a local back end, which this process has joined. Without one the application opens all the same,
 * and says that it can't reach its service.
 */
export async function bringLocalBackend(applicationFolder: string): Promise<void> {
  const script = path.join(applicationFolder, 'scripts/local-backend.mjs')
  const { joinLocalBackend } = await import(/* @vite-ignore */ pathToFileURL(script).href)
  await joinLocalBackend().catch((error: Error) => console.error(error.message))
}
