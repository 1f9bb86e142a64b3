import { useEffect, useState } from 'react'
import { normalizePhraseShortcut, type Phrase } from '#shared/phrases/records'

/** Default input codes by the text of the phrase. Those of new texts are missing until they are derived. */
export type DefaultCodes = ReadonlyMap<string, string | null>

export interface InputCodeInfo {
  code: string | null
  /** Whether the user has chosen the input code. Otherwise it is the default one. */
  isCustom: boolean
}

/** Returns the input code of a phrase: the user's own, or else the default one. */
export function resolveInputCode(
  { text, shortcut }: Pick<Phrase, 'text' | 'shortcut'>,
  defaultCodes: DefaultCodes,
): InputCodeInfo {
  const custom = normalizePhraseShortcut(shortcut)
  return custom ? { code: custom, isCustom: true } : { code: defaultCodes.get(text) ?? null, isCustom: false }
}

const NONE: DefaultCodes = new Map()
const INPUT_CODE_CACHE_LIMIT = 10_000

/** Returns the default codes of phrases without a custom one. Those of new texts follow a moment later. */
export function useDefaultCodes(phrases: Phrase[]): DefaultCodes {
  const [codes, setCodes] = useState(NONE)
  const [asked] = useState(() => new Set<string>())
  // An empty request starts the worker: it loads its dictionary while the phrases are still being fetched.
  useEffect(() => void deriveInputCodes([]), [])
  useEffect(() => {
    if (asked.size > INPUT_CODE_CACHE_LIMIT) {
      asked.clear()
      setCodes(NONE)
    }
    const missing = phrases
      .filter(({ shortcut, text }) => !shortcut && !asked.has(text))
      .map(({ text }) => text)
    if (missing.length === 0) return
    for (const text of missing) asked.add(text)
    deriveInputCodes(missing).then(derived =>
      setCodes(
        known => new Map([...known, ...missing.map((text, index) => [text, derived[index]!] as const)]),
      ),
    )
  }, [phrases, asked])
  return codes
}

/** Returns the default code for a text that is being typed. The last one stays until the next is derived. */
export function useDefaultCode(text: string): string | null {
  const [code, setCode] = useState<string | null>(null)
  useEffect(() => {
    let isLatest = true
    deriveInputCodes([text]).then(([derived]) => {
      if (isLatest) setCode(derived!)
    })
    return () => {
      isLatest = false
    }
  }, [text])
  return code
}

let worker: Worker | null = null
const waiting: ((codes: (string | null)[]) => void)[] = []

function deriveInputCodes(texts: string[]): Promise<(string | null)[]> {
  worker ??= startWorker()
  worker.postMessage(texts)
  return new Promise(resolve => waiting.push(resolve))
}

/** Starts the worker that derives the codes. It answers in the order of the requests. */
function startWorker(): Worker {
  const started = new Worker(new URL('./input-code-worker.ts', import.meta.url), { type: 'module' })
  started.onmessage = ({ data }) => waiting.shift()!(data)
  return started
}
