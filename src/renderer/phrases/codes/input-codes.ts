import { useEffect, useState } from 'react'
import { normalizePhraseShortcut, type Phrase } from '#shared/phrases/records'

/** Default codes by text, as far as they are known. */
export type DefaultCodes = ReadonlyMap<string, string | null>

export interface InputCodeInfo {
  code: string | null
  /** Whether the user has chosen it. */
  isCustom: boolean
}

/** What calls a phrase up. */
export function resolveInputCode(
  { text, shortcut }: Pick<Phrase, 'text' | 'shortcut'>,
  defaultCodes: DefaultCodes,
): InputCodeInfo {
  const custom = normalizePhraseShortcut(shortcut)
  return custom ? { code: custom, isCustom: true } : { code: defaultCodes.get(text) ?? null, isCustom: false }
}

const NONE: DefaultCodes = new Map()

/** The default codes of all phrases. Those of new texts come a moment later. */
export function useDefaultCodes(phrases: Phrase[]): DefaultCodes {
  const [known, setKnown] = useState(NONE)
  useEffect(() => {
    const texts = phrases.filter(({ shortcut }) => !shortcut).map(({ text }) => text)
    const missing = texts.filter(text => !known.has(text))
    if (missing.length === 0) return
    let isLatest = true
    deriveInputCodes(missing).then(codes => {
      if (!isLatest) return
      const found = new Map(missing.map((text, index) => [text, codes[index]!]))
      setKnown(new Map(texts.map(text => [text, found.get(text) ?? known.get(text) ?? null])))
    })
    return () => {
      isLatest = false
    }
  }, [phrases, known])
  return known
}

/** The default code of a text that is being typed. Until it is known the last one stays. */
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

/** It answers in the order in which it was asked. */
function startWorker(): Worker {
  const started = new Worker(new URL('./input-code-worker.ts', import.meta.url), { type: 'module' })
  started.onmessage = ({ data }) => waiting.shift()!(data)
  return started
}
