import { useEffectEvent, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { NoteEntry } from '#shared/notes/records'
import type { CapsuleWindowSnapshot } from '#shared/snapshot/records'
import { useDesktopApi } from '../base/BridgeGate'
import { letterOfKey } from '../hotkeys/recorder-keys'
import { useWindowEvent } from '../widgets/useWindowEvent'
import { copyNote, neighbourOf } from './capsule-state'

/** The keys of the open capsule, wherever its focus is. */
export function useCapsuleKeys(
  { capsule }: CapsuleWindowSnapshot,
  shownNotes: NoteEntry[],
  expand: (noteId: string | null) => void,
): void {
  const api = useDesktopApi()
  const latest = useRef<Promise<unknown>>(Promise.resolve())
  const isEnterHeld = useRef(false)

  const selectNeighbour = async (step: 1 | -1) => {
    const note = neighbourOf(shownNotes, capsule.selectedNoteId, step)
    if (note && note.sessionId !== capsule.selectedNoteId) await api.selectCapsuleNote(note.sessionId)
  }
  const act = useEffectEvent(async (key: string, isShifted: boolean) => {
    if (key === 'Tab') {
      const unfolded = document.querySelector('.capsule-pill[aria-selected=true][aria-expanded=true]')
      if (unfolded) return walkThrough(unfolded, isShifted ? -1 : 1)
      return api.cycleCapsuleFilter(isShifted ? 'prev' : 'next')
    }
    if (key === 'ArrowDown') return selectNeighbour(1)
    if (key === 'ArrowUp') return selectNeighbour(-1)
    const selected = shownNotes.find(({ sessionId }) => sessionId === capsule.selectedNoteId)
    if (!selected) return
    if (key === 'ArrowRight') return flushSync(() => expand(selected.sessionId))
    if (key === 'ArrowLeft') return flushSync(() => expand(null))
    if (key !== 'Enter') return copyNote(selected)
    // Right after the opening it isn't known yet where the text would go.
    const mayTakeText = capsule.targetStatus === 'editable' || capsule.targetStatus === 'unavailable'
    // The keys of the next opening don't wait for an application that is slow to take the text.
    if (mayTakeText) void api.insertNoteToCapturedTarget(selected.sessionId).catch(() => {})
  })

  // A button that was clicked doesn't take the keys from the chosen note.
  useWindowEvent('mousedown', event => {
    if ((event.target as Element).closest('button')) event.preventDefault()
  })
  // The browser takes a second press for a repetition when the release of the first went to another window.
  useWindowEvent('blur', () => (isEnterHeld.current = false))
  useWindowEvent('keydown', event => {
    const { key, shiftKey, repeat } = event
    const isCopy = (event.ctrlKey || event.metaKey) && letterOfKey(event) === 'C'
    if (capsule.mode === 'hidden' || !(isCopy || KEYS.has(key))) return
    if (key === 'Enter' && document.activeElement instanceof HTMLButtonElement) return
    event.preventDefault()
    if (key === 'Escape') return void api.hideCapsule()
    if (key === 'Enter') {
      // A key that is held must not insert a note many times.
      if (repeat && isEnterHeld.current) return
      isEnterHeld.current = true
    }
    // One after the other: each counts from what the one before has changed.
    latest.current = latest.current.then(() => act(key, shiftKey)).catch(() => {})
  })
}

const KEYS = new Set(['Escape', 'Tab', 'ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight', 'Enter'])

/** From the note to its text, its buttons, and round again. */
function walkThrough(note: Element, step: 1 | -1): void {
  const stops = [note, ...note.querySelectorAll('p, button')] as HTMLElement[]
  const place = stops.indexOf(document.activeElement as HTMLElement)
  stops.at((place + step) % stops.length)!.focus()
}
