import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { getNoteSaveQueue, type NoteSaveStatus, resolveSaveSessionHtml } from './save-queue'

export type CommitAnswer = { ok: true } | { ok: false; error: unknown }

/** Functions that save the text of an open note. */
export function useNoteSave(sessionId: string) {
  const queue = getNoteSaveQueue()
  const operations = useMemo(
    () => ({
      handleEditorUpdate: (readHtml: () => string) =>
        queue.stage(sessionId, { kind: 'html-dirty', readHtml }),

      /** The unsaved text as note HTML; `null` when there is none, or Markdown that can't be converted. */
      peekPendingHtml(): string | null {
        const session = queue.getSession(sessionId)
        const text = resolveSaveSessionHtml(session)
        return text.ok && session.kind !== 'clean' ? text.html : null
      },

      /** Replaces the text of the note, and resolves when the new one is saved or has failed to be. */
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

  // Saves the note when the user leaves it. The queue reports any problem.
  useEffect(() => () => void queue.flush(sessionId).catch(() => {}), [queue, sessionId])
  return operations
}

/**
 * The save status of a note, reduced by `select` to what a component shows. The status changes with the first
 * key after each save: a large component that rendered for each change would delay that key.
 */
export function useNoteSaveStatus<Shown>(
  sessionId: string,
  select: (status: NoteSaveStatus) => Shown,
): Shown {
  const queue = getNoteSaveQueue()
  return useSyncExternalStore(queue.subscribeStatus, () => select(queue.getStatus(sessionId)))
}
