import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { getNoteSaveQueue, type NoteSaveStatus, resolveSaveSessionHtml } from './save-queue'

export type CommitAnswer = { ok: true } | { ok: false; error: unknown }

/** Brings what is written in an open note to the disk. */
export function useNoteSave(sessionId: string) {
  const queue = getNoteSaveQueue()
  const operations = useMemo(
    () => ({
      handleEditorUpdate: (readHtml: () => string) =>
        queue.stage(sessionId, { kind: 'html-dirty', readHtml }),

      /** The note HTML that is not stored yet; null when all of it is. */
      peekPendingHtml(): string | null {
        const session = queue.getSession(sessionId)
        const text = resolveSaveSessionHtml(session)
        return text.ok && session.kind !== 'clean' ? text.html : null
      },

      /** Settles when the text is stored. */
      async commitExternalHtml(html: string): Promise<CommitAnswer> {
        queue.stage(sessionId, { kind: 'html-dirty', readHtml: () => html })
        return queue.flush(sessionId).then(
          () => ({ ok: true }),
          error => ({ ok: false, error }),
        )
      },
    }),
    [queue, sessionId],
  )

  // Whoever leaves a note hears of problems from the queue.
  useEffect(() => () => void queue.flush(sessionId).catch(() => {}), [queue, sessionId])
  return operations
}

/**
 * It changes with the first key after each save. Who draws much asks for no more of it than they show, or that key
 * waits for the drawing.
 */
export function useNoteSaveStatus<Shown>(
  sessionId: string,
  select: (status: NoteSaveStatus) => Shown,
): Shown {
  const queue = getNoteSaveQueue()
  return useSyncExternalStore(queue.subscribeStatus, () => select(queue.getStatus(sessionId)))
}
