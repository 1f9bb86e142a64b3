import { useEffect, useState } from 'react'

/** Evaluating a longer text takes so long that it would delay the next key. */
const LONG_TEXT_CHARS = 10_000
const REST_MS = 600

/** The text for a word count or the like. A long text stays the old one until the user pauses typing. */
export function useTextAfterPause(text: string): string {
  const [rested, setRested] = useState(text)
  const isWaiting = text.length > LONG_TEXT_CHARS && text !== rested
  useEffect(() => {
    if (!isWaiting) return
    let timer: ReturnType<typeof setTimeout>
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(() => setRested(text), REST_MS)
    }
    wait()
    window.addEventListener('keydown', wait, true)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('keydown', wait, true)
    }
  }, [text, isWaiting])
  return isWaiting ? rested : text
}
