import path from 'node:path'
import { pathToFileURL } from 'node:url'

/**
 * Starts this user's local back end, or joins the one that is running. Resolves to `undefined` when it is
 * ready, otherwise to the reason why there is none: the application opens anyway and tells the user.
 */
export async function startOrJoinLocalBackend(applicationFolder: string): Promise<string | undefined> {
  const script = path.join(applicationFolder, 'scripts/local-backend.mjs')
  const { joinLocalBackend } = await import(/* @vite-ignore */ pathToFileURL(script).href)
  return joinLocalBackend().then(
    () => undefined,
    (error: { reason: string }) => error.reason,
  )
}
