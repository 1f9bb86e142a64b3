import { useCallback, useEffect, useState } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { type Destination, destinationOfCommand, destinationOfKeys } from './navigation'
import { VIEWS, type ViewId } from './views'

const VIEW_IDS = VIEWS.map(({ id }) => id)

interface FrameNavigation {
  /** The view that was requested last. Each request is a new object, even for the same view. */
  destination: Destination
  show: (destination: Destination) => void
  /** How many times the user has requested a new note or phrase in the sidebar, by view. */
  creations: Partial<Record<ViewId, number>>
  create: (kind: 'notes' | 'phrases') => void
}

/** Selects the main window's view. The sidebar, shortcuts, menus and other windows can request another. */
export function useFrameNavigation(): FrameNavigation {
  const api = useDesktopApi()
  const [destination, setDestination] = useState<Destination>({ view: 'notes' })
  const [creations, setCreations] = useState<FrameNavigation['creations']>({})
  const show = useCallback((next: Destination | undefined) => {
    if (next) setDestination({ ...next })
  }, [])

  useEffect(() => api.onMenuCommand(command => show(destinationOfCommand(command, VIEW_IDS))), [api, show])
  useEffect(() => api.onOpenNote(() => show({ view: 'notes' })), [api, show])
  useEffect(() => {
    const handleKey = (event: KeyboardEvent) => {
      const next = destinationOfKeys(event, VIEW_IDS)
      if (!next) return
      event.preventDefault()
      show(next)
    }
    window.addEventListener('keydown', handleKey)
    return () => window.removeEventListener('keydown', handleKey)
  }, [show])

  return {
    destination,
    show,
    creations,
    create(kind) {
      show({ view: kind })
      setCreations(counts => ({ ...counts, [kind]: (counts[kind] ?? 0) + 1 }))
    },
  }
}
