import { useCallback, useEffect, useMemo, useState } from 'react'

const MARK_MS = 1400

/** Copies texts to the clipboard. For 1.4 s, `copiedId` is the last one's id: its button has a check mark. */
export function useCopying() {
  const [copied, setCopied] = useState<{ id: string } | null>(null)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(null), MARK_MS)
    return () => clearTimeout(timer)
  }, [copied])
  const copy = useCallback(async (id: string, text: string) => {
    try {
      await navigator.clipboard.writeText(text)
      setCopied({ id })
    } catch {
      // Copying has failed, so no text is marked as copied.
    }
  }, [])
  return useMemo(() => ({ copiedId: copied?.id ?? null, copy }), [copied, copy])
}
