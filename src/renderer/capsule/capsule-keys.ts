import { useEffectEvent, useRef } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import type { CapsuleWindowSnapshot } from '#shared/snapshot/records'
import { useDesktopApi } from '../base/BridgeGate'
import { letterOfKey } from '../hotkeys/recorder-keys'
import { useWindowEvent } from '../widgets/useWindowEvent'
import { copyNote, neighbourOf } from './capsule-state'

/** The keys of the open capsule, wherever its focus is. */
export function useCapsuleKeys({ capsule }: CapsuleWindowSnapshot, shownNotes: NoteEntry[]): void {
  const api = useDesktopApi()
  const latest = useRef<Promise<unknown>>(Promise.resolve())

  const selectNeighbour = async (step: 1 | -1) => {
    const note = neighbourOf(shownNotes, capsule.selectedNoteId, step)
    if (note && note.sessionId !== capsule.selectedNoteId) await api.selectCapsuleNote(note.sessionId)
  }
  const act = useEffectEvent(async (key: string, isShifted: boolean) => {
    if (key === 'Tab') return api.cycleCapsuleFilter(isShifted ? 'prev' : 'next')
    if (key === 'ArrowDown') return selectNeighbour(1)
    if (key === 'ArrowUp') return selectNeighbour(-1)
    const selected = shownNotes.find(({ sessionId }) => sessionId === capsule.selectedNoteId)
    if (!selected) return
    if (key !== 'Enter') return copyNote(selected)
    // Right after the opening it isn't known yet where the text would go.
    const mayTakeText = capsule.targetStatus === 'editable' || capsule.targetStatus === 'unavailable'
    // The keys of the next opening don't wait for an application that is slow to take the text.
    if (mayTakeText) void api.insertNoteToCapturedTarget(selected.sessionId).catch(() => {})
  })

  useWindowEvent('keydown', event => {
    const { key, shiftKey, repeat } = event
    const isCopy = (event.ctrlKey || event.metaKey) && letterOfKey(event) === 'C'
    if (capsule.mode === 'hidden' || !(isCopy || KEYS.has(key))) return
    event.preventDefault()
    if (key === 'Escape') return void api.hideCapsule()
    // A key that is held must not insert a note many times.
    if (repeat && key === 'Enter') return
    // One after the other: each counts from what the one before has changed.
    latest.current = latest.current.then(() => act(key, shiftKey)).catch(() => {})
  })
}

const KEYS = new Set(['Escape', 'Tab', 'ArrowDown', 'ArrowUp', 'Enter'])
