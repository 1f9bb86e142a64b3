import { useEffect, useEffectEvent } from 'react'
import { useSnapshot } from '../../base/snapshots'
import { useIsViewShown } from '../../base/view-state'
import { letterOfKey } from '../../hotkeys/recorder-keys'
import { useWindowEvent } from '../../widgets/useWindowEvent'

interface NotePageKeys {
  /** AI work is ended by its own buttons alone: no key may throw it away by mistake. */
  isAiAtWork: boolean
  onEscape: () => void
  /** Undefined where there is nothing to switch. */
  onToggleSource?: () => void
}

/** Escape goes back to the list, Ctrl+E switches between the text and its Markdown. */
export function useNotePageKeys({ isAiAtWork, onEscape, onToggleSource }: NotePageKeys): void {
  const isShown = useIsViewShown()
  const isDictating = useSnapshot(({ activeSession }) => activeSession !== null)

  // Before the editor, which has a use of its own for the key.
  useWindowEvent(
    'keydown',
    event => {
      const isSwitch =
        letterOfKey(event) === 'E' && (event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey
      if (!isSwitch || !onToggleSource || isAiAtWork || isForOtherField(event.target)) return
      event.preventDefault()
      onToggleSource()
    },
    isShown,
  )

  // After everybody else: what is open closes first, and a dictation is given up by the same key.
  const hearEscape = useEffectEvent((event: KeyboardEvent) => {
    // The text itself claims the key without a use for it.
    const isTaken = event.defaultPrevented && !isInText(event.target)
    if (event.key !== 'Escape' || isTaken || event.isComposing) return
    if (!isAiAtWork && !isDictating) onEscape()
  })
  useEffect(() => {
    if (!isShown) return
    const handler = (event: KeyboardEvent) => hearEscape(event)
    window.addEventListener('keydown', handler)
    return () => window.removeEventListener('keydown', handler)
  }, [isShown])
}

const isInText = (target: EventTarget | null) =>
  target instanceof Element && target.closest('.hv__detail-body') !== null

function isForOtherField(target: EventTarget | null): boolean {
  if (!(target instanceof Element) || isInText(target)) return false
  return target.closest('input, textarea, select, [contenteditable="true"]') !== null
}
