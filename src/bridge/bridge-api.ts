import {
  type BridgeApi,
  buildDesktopApi,
  buildDesktopDevApi,
  type SnapshotTransportApi,
} from '#shared/desktop-api'
import type { BridgeHost } from '#shared/ipc/bridge-host'
import { DRAFTS_SAVED, type DraftSavingApi, SAVE_DRAFTS } from '#shared/ipc/draft-saving'
import type { AppSnapshot, CapsuleWindowSnapshot } from '#shared/records/snapshot'
import { SnapshotEnvelopeReceiver, type SnapshotMessage } from '#shared/snapshot/decoder'
import type { Snapshot } from '#shared/snapshot/envelope'

export function buildBridgeApi(host: BridgeHost): BridgeApi {
  const api = buildDesktopApi(host)
  const transport: SnapshotTransportApi = {
    getSnapshotTransport: api.getSnapshot,
    getCapsuleSnapshotTransport: api.getCapsuleSnapshot,
    updateNoteTextTransport: api.updateNoteText,
    onSnapshotTransport: api.onSnapshot,
    onCapsuleSnapshotTransport: api.onCapsuleSnapshot,
  }
  const main = new SnapshotEnvelopeReceiver<AppSnapshot>(api.getSnapshot)
  const capsule = new SnapshotEnvelopeReceiver<CapsuleWindowSnapshot>(api.getCapsuleSnapshot)

  return {
    ...api,
    getSnapshot: async () => main.receive(await api.getSnapshot()),
    getCapsuleSnapshot: async () => capsule.receive(await api.getCapsuleSnapshot()),
    updateNoteText: async request => main.receive(await api.updateNoteText(request)),
    onSnapshot: listener => api.onSnapshot(message => deliver(main, message, listener)),
    onCapsuleSnapshot: listener => api.onCapsuleSnapshot(message => deliver(capsule, message, listener)),
    ...transport,
    ...buildDraftSavingApi(host),
    ...(isDevelopment(host.environment) && { __dev: buildDesktopDevApi(host) }),
  }
}

/** A page that keeps no drafts has saved them all. */
function buildDraftSavingApi(host: BridgeHost): DraftSavingApi {
  let saveDrafts: (() => void) | null = null
  const notifyDraftsSaved = () => host.send(DRAFTS_SAVED, [])
  host.on(SAVE_DRAFTS, () => (saveDrafts ?? notifyDraftsSaved)())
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

/** A message that can't be decoded reaches no listener; the next one brings the page up to date. */
async function deliver<S extends Snapshot>(
  receiver: SnapshotEnvelopeReceiver<S>,
  message: SnapshotMessage<S>,
  listener: (snapshot: S) => void,
): Promise<void> {
  const decoded = await receiver.receive(message).catch(() => undefined)
  if (decoded) listener(receiver.current ?? decoded)
}

function isDevelopment({ mode, NUV_PROD_PRELOAD }: BridgeHost['environment']): boolean {
  return !NUV_PROD_PRELOAD && mode !== 'production'
}
