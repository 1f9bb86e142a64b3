import { useEffect, useEffectEvent } from 'react'
import { useSnapshot } from '../../base/snapshots'
import { useIsViewShown } from '../../base/view-state'
import { letterOfKey } from '../../hotkeys/recorder-keys'
import { useWindowEvent } from '../../widgets/useWindowEvent'

interface NotePageKeys {
  /** While AI is at work, the keys do nothing: they could discard its result by mistake. */
  isAiAtWork: boolean
  onEscape: () => void
  /** Switches between formatted text and Markdown. `undefined` when that isn't possible, as in the trash. */
  onToggleSource?: () => void
}

/** Escape goes back a step, in the end to the list. Ctrl+E switches between the text and its Markdown. */
export function useNotePageKeys({ isAiAtWork, onEscape, onToggleSource }: NotePageKeys): void {
  const isShown = useIsViewShown()
  const isDictating = useSnapshot(({ activeSession }) => activeSession !== null)

  // Handles Ctrl+E before the editor, which uses that itself.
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

  // Handles Escape last: the key first closes menus and dialogs, and also cancels a dictation.
  const hearEscape = useEffectEvent((event: KeyboardEvent) => {
    // Escape in the text always counts: the editor calls `preventDefault` for it without using it.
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
