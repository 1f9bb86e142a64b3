import { useEffect, useRef } from 'react'
import { CorrectionBar } from '../../correction/CorrectionBar'
import type { CorrectionState } from '../../correction/inline-correction'
import type { NoteAssistant } from './useNoteAssistant'

interface AssistantBarProps {
  correction: CorrectionState
  assistant: NoteAssistant
}

/** Stands above the text while AI works on it, and until the user has decided about the result. */
export function AssistantBar({ correction, assistant }: AssistantBarProps) {
  // An answer without a word is none.
  const status = correction.status === 'done' && !correction.displayText.trim() ? 'error' : correction.status
  const bar = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (status !== 'done' && status !== 'error') return
    // Whoever has waited with the hands on the keyboard answers with it. The main button comes last.
    const isElsewhere = document.activeElement?.matches('button, input, textarea')
    if (!isElsewhere) bar.current?.querySelector<HTMLElement>('button:last-of-type')?.focus()
  }, [status])
  return (
    <div ref={bar} className="note-page__assistant">
      <CorrectionBar
        {...correction}
        status={status}
        onAccept={() => void assistant.accept()}
        onRevert={assistant.discard}
        onStop={assistant.discard}
        onRetry={assistant.retry}
      />
    </div>
  )
}
