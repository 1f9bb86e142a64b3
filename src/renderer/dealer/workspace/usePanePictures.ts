/*
 * Keeps the latest picture of each outside site for as long as the component that uses the hook is
 * mounted. Messages from the desktop API drive the state.
 */
import { useEffect, useState } from 'react'
import type { DealerPaneSnapshotMessage } from '#shared/dealer/overlay'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { useDesktopApi } from '../../base/BridgeGate'

export type PanePicture = Pick<DealerPaneSnapshotMessage, 'token'> & { dataUrl: string }

/** The pictures that replace outside sites during a drag. */
export function usePanePictures(): ReadonlyMap<DealerSourceId, PanePicture> {
  const api = useDesktopApi()
  const [pictures, setPictures] = useState<ReadonlyMap<DealerSourceId, PanePicture>>(new Map())
  useEffect(
    () =>
      api.onDealerPaneSnapshot(({ sourceId, dataUrl, token }) => {
        // Copies the map because React ignores an update that returns the same object. Building on
        // `shown` keeps pictures from messages that arrive before the next render.
        setPictures(shown => {
          const next = new Map(shown)
          // A message without a picture withdraws the site's earlier one.
          if (dataUrl === null) next.delete(sourceId)
          else next.set(sourceId, { dataUrl, token })
          return next
        })
      }),
    [api],
  )
  return pictures
}
