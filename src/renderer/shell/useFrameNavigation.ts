import { useCallback, useEffect, useState } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { type Destination, destinationOfCommand, destinationOfKeys } from './navigation'
import { hasView } from './views'

interface FrameNavigation extends Destination {
  show: (destination: Destination) => void
  /** Grow with each wish for a new note or phrase. */
  createNoteSeq: number
  createPhraseSeq: number
  create: (kind: 'notes' | 'phrases') => void
}

/** Which view the frame shows. The sidebar, the keyboard, the menus and other windows can ask for another. */
export function useFrameNavigation(): FrameNavigation {
  const api = useDesktopApi()
  const [destination, setDestination] = useState<Destination>({ view: 'notes' })
  const [created, setCreated] = useState({ notes: 0, phrases: 0 })
  const show = useCallback((next: Destination | undefined) => {
    if (next && hasView(next.view)) setDestination(next)
  }, [])

  useEffect(() => api.onMenuCommand(command => show(destinationOfCommand(command))), [api, show])
  useEffect(() => api.onOpenNote(() => show({ view: 'notes' })), [api, show])
  useEffect(() => {
    const handleKey = (event: KeyboardEvent) => {
      const next = destinationOfKeys(event)
      if (!next) return
      event.preventDefault()
      show(next)
    }
    window.addEventListener('keydown', handleKey)
    return () => window.removeEventListener('keydown', handleKey)
  }, [show])

  return {
    ...destination,
    show,
    createNoteSeq: created.notes,
    createPhraseSeq: created.phrases,
    create(kind) {
      show({ view: kind })
      setCreated(counts => ({ ...counts, [kind]: counts[kind] + 1 }))
    },
  }
}
