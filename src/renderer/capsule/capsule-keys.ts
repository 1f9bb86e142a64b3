import { useEffectEvent, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { NoteEntry } from '#shared/notes/records'
import type { CapsuleWindowSnapshot } from '#shared/snapshot/records'
import { useDesktopApi } from '../base/BridgeGate'
import { letterOfKey } from '../hotkeys/recorder-keys'
import { useWindowEvent } from '../widgets/useWindowEvent'
import { copyNote, neighbourOf } from './capsule-state'

/** Handles the keys of the open capsule, whichever of its elements has the focus. */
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
    // Tries to insert the note even while it isn't known yet whether the other application takes text.
    const mayTakeText = capsule.targetStatus === 'editable' || capsule.targetStatus === 'unavailable'
    // Doesn't wait for the insertion, which takes long in a slow application and would delay the next keys.
    if (mayTakeText) void api.insertNoteToCapturedTarget(selected.sessionId).catch(() => {})
  })

  // Clicking a button doesn't take the focus from the selected note.
  useWindowEvent('mousedown', event => {
    if ((event.target as Element).closest('button')) event.preventDefault()
  })
  // Forgets that Enter is held, since the window that gets the focus also gets the release of the key.
  useWindowEvent('blur', () => (isEnterHeld.current = false))
  useWindowEvent('keydown', event => {
    const { key, shiftKey, repeat } = event
    const isCopy = (event.ctrlKey || event.metaKey) && letterOfKey(event) === 'C'
    if (capsule.mode === 'hidden' || !(isCopy || KEYS.has(key))) return
    if (key === 'Enter' && document.activeElement instanceof HTMLButtonElement) return
    event.preventDefault()
    if (key === 'Escape') return void api.hideCapsule()
    if (key === 'Enter') {
      // While Enter is held, the note is inserted only once.
      if (repeat && isEnterHeld.current) return
      isEnterHeld.current = true
    }
    // Keys are handled one after the other, since each acts on what the previous one has changed.
    latest.current = latest.current.then(() => act(key, shiftKey)).catch(() => {})
  })
}

const KEYS = new Set(['Escape', 'Tab', 'ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight', 'Enter'])

/** Moves the focus from the note to its text, to its buttons, and round again. */
function walkThrough(note: Element, step: 1 | -1): void {
  const stops = [note, ...note.querySelectorAll('p, button')] as HTMLElement[]
  const place = stops.indexOf(document.activeElement as HTMLElement)
  stops.at((place + step) % stops.length)!.focus()
}
