import {
  type BridgeApi,
  buildDesktopApi,
  buildDesktopDevApi,
  type DesktopDevApi,
  type SnapshotTransportApi,
} from '#shared/desktop-api'
import type { BridgeHost } from '#shared/ipc/bridge-host'
import { DRAFTS_SAVED, type DraftSavingApi, SAVE_DRAFTS } from '#shared/ipc/draft-saving'
import { SnapshotEnvelopeReceiver, withWholeSnapshots } from '#shared/snapshot/receiver'
import type { AppSnapshot, CapsuleWindowSnapshot } from '#shared/snapshot/records'

export function buildBridgeApi(host: BridgeHost): BridgeApi {
  const api = buildDesktopApi(host)
  const transport: SnapshotTransportApi = {
    getSnapshotTransport: api.getSnapshot,
    getCapsuleSnapshotTransport: api.getCapsuleSnapshot,
    updateNoteTextTransport: api.updateNoteText,
    onSnapshotTransport: api.onSnapshot,
    onCapsuleSnapshotTransport: api.onCapsuleSnapshot,
  }
  const main = new SnapshotEnvelopeReceiver<AppSnapshot>({
    readBaseline: api.getSnapshot,
    requestNext: () => api.refresh(),
  })
  const capsule = new SnapshotEnvelopeReceiver<CapsuleWindowSnapshot>({
    readBaseline: (held = 0) => api.getCapsuleSnapshot(held),
    requestNext: () => api.getCapsuleSnapshot(),
  })

  return {
    ...api,
    getSnapshot: () => main.read(),
    getCapsuleSnapshot: () => capsule.read(),
    updateNoteText: async request => main.newest(await api.updateNoteText(request)),
    onSnapshot: listener => main.follow(api.onSnapshot, listener),
    onCapsuleSnapshot: listener => capsule.follow(api.onCapsuleSnapshot, listener),
    ...transport,
    ...buildDraftSavingApi(host),
    ...(isDevelopment(host.environment) && {
      __dev: withWholeSnapshots(buildDesktopDevApi(host), main) as DesktopDevApi,
    }),
  }
}

/**
 * Lets the main process ask the page to save its drafts. A page that has registered no listener has no
 * drafts, so the answer is at once that all are saved.
 */
function buildDraftSavingApi(host: BridgeHost): DraftSavingApi {
  let saveDrafts: Parameters<DraftSavingApi['onSaveDrafts']>[0] | null = null
  const notifyDraftsSaved = (areAllSaved = true) => host.send(DRAFTS_SAVED, [areAllSaved])
  host.on(SAVE_DRAFTS, isPageEnding => {
    if (saveDrafts) saveDrafts(isPageEnding as boolean)
    else notifyDraftsSaved()
  })
  return {
    notifyDraftsSaved,
    onSaveDrafts(listener) {
      saveDrafts = listener
      return () => {
        if (saveDrafts === listener) saveDrafts = null
      }
    },
  }
}

function isDevelopment({ mode, NUV_PROD_PRELOAD }: BridgeHost['environment']): boolean {
  return !NUV_PROD_PRELOAD && mode !== 'production'
}
