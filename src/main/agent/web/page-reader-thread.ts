import { existsSync } from 'node:fs'
import path from 'node:path'
import { Worker } from 'node:worker_threads'
import type { HtmlPage } from './html-page'

/** Memory limit of the thread. It is enough for any page, unless the page was made to fill the memory. */
const MAX_MEMORY_MB = 512

/**
 * Converts a page in a thread, so that the main thread isn't blocked. Aborting the signal ends the thread.
 */
export async function readHtmlPageInThread(
  html: string,
  address: string,
  signal: AbortSignal,
  script = findPageReader(),
): Promise<HtmlPage> {
  signal.throwIfAborted()
  const thread = new Worker(script, {
    workerData: { html, address },
    resourceLimits: { maxOldGenerationSizeMb: MAX_MEMORY_MB },
  })
  try {
    return await new Promise((resolve, reject) => {
      thread.on('message', resolve).on('error', reject)
      signal.addEventListener('abort', () => reject(signal.reason))
    })
  } finally {
    void thread.terminate()
  }
}

/**
 * Finds the script of the thread. The build puts it beside the main bundle, whose chunks are one folder
 * deeper.
 */
function findPageReader(): string {
  const candidates = ['page-reader.js', '../page-reader.js'].map(file => path.join(import.meta.dirname, file))
  return candidates.find(file => existsSync(file)) ?? candidates[0]!
}
