import { useCallback, useEffect, useMemo, useState } from 'react'

const MARK_MS = 1400

/** Brings texts to the clipboard, and marks the last of them for a moment. */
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
      // Nothing is marked as copied.
    }
  }, [])
  return useMemo(() => ({ copiedId: copied?.id ?? null, copy }), [copied, copy])
}
