/*
 * Feeds phrase snapshots from the desktop API into the page store. Change events, the stored state
 * and the result of a sync all pass through one function, which drops those that arrive after
 * clean-up.
 */
import { useEffect } from 'react'
import type { PhrasesSnapshot } from '#shared/phrases/records'
import { useDesktopApi } from '../base/BridgeGate'
import type { PhrasesPageStore } from './phrases-page-state'

/** Keeps the phrases up to date while the screen is shown, and synchronises them when it opens. */
export function usePhrasesSnapshots(store: PhrasesPageStore): void {
  const api = useDesktopApi()
  useEffect(() => {
    let isShown = true
    const take = (snapshot: PhrasesSnapshot) => {
      if (isShown) store.send({ type: 'snapshot_received', snapshot })
    }
    // Subscribes before the two requests, so a change that happens while they run is heard.
    const unsubscribe = api.onPhrasesChanged(take)
    api
      .phrasesGetState()
      .then(take)
      .catch(error => console.error('[nuv-renderer] phrasesGetState failed', error))
    // Runs beside the first request: if either fails, it is only logged and the other still
    // delivers.
    api
      .phrasesSync()
      .then(take)
      .catch(error => console.error('[nuv-renderer] phrasesSync on enter failed', error))
    return () => {
      isShown = false
      unsubscribe()
      store.send({ type: 'detach' })
    }
  }, [api, store])
}
