// Page code reaches the process behind it through `getDesktopApi`. All answers and messages of a page pass one
// decoder here, so that nobody gets a snapshot older than one that was handed out before.
import {
  buildDesktopApi,
  type DesktopApi,
  type DesktopDevApi,
  type PlainDesktopApi,
  type SnapshotTransportApi,
} from '#shared/desktop-api'
import type { PageTransport } from '#shared/ipc/bridge-host'
import type { DraftSavingApi } from '#shared/ipc/draft-saving'
import type { AppSnapshot, CapsuleWindowSnapshot } from '#shared/records/snapshot'
import { SnapshotEnvelopeReceiver, type SnapshotMessage } from '#shared/snapshot/decoder'
import type { Snapshot } from '#shared/snapshot/envelope'
import { flushAllDrafts } from './draft-flushers'

/** Requests that the main process answers with its newest snapshot. */
export const SNAPSHOT_RESULT_METHODS = [
  'getSnapshot',
  'cancelSession',
  'refresh',
  'deleteHistory',
  'updateHistoryText',
  'clearHistory',
  'debugEnableDemoMode',
  'debugDisableDemoMode',
  'debugSeedWelcomeNote',
  'debugStartDealerStress',
  'debugStopDealerStress',
  'deleteRecording',
  'cleanupAllRecordings',
  'testDealerSearch',
  'closeDealerWindows',
  'dealerDragCommit',
  'dealerPaneAction',
  'expandDealerSource',
  'collapseDealerWorkspace',
  'closeDealerSource',
  'importSystemContacts',
  'clearSystemContacts',
  'deleteNote',
  'restoreNote',
  'permanentDeleteNote',
  'emptyTrash',
  'restoreNoteRecording',
  'restoreHistory',
  'permanentDeleteHistory',
  'createFolder',
  'renameFolder',
  'deleteFolder',
  'moveNoteToFolder',
  'removeNoteAttachment',
  'clearNotes',
  'deleteNoteRecording',
  'convertToNote',
  'updateNoteText',
  'createNote',
  'toggleCapsule',
  'hideCapsule',
  'updateNoteColor',
  'insertNoteToCapturedTarget',
  'completeCapsuleDrag',
  'capsuleDragEnd',
] as const satisfies readonly (keyof DesktopApi)[]

/** The record that a window's bridge gives its page, with or without the snapshots as they were sent. */
export type PageBridge = (PlainDesktopApi | DesktopApi) & Partial<SnapshotTransportApi & DraftSavingApi>
export type PageApi = DesktopApi & Partial<DraftSavingApi> & { __dev?: DesktopDevApi }

const wrappers = new WeakMap<PageBridge, PageApi>()

/** Null when the window has given its page no way to the process behind it. */
export function getDesktopApi(): PageApi | null {
  const page = globalThis as { nuv?: PageBridge; __desktopBridge?: PageTransport }
  if (page.nuv) return wrapDesktopApi(page.nuv)
  // A page that shares its world with the desktop's messages needs no bridge script.
  return page.__desktopBridge ? wrapDesktopApi(buildDesktopApi(page.__desktopBridge)) : null
}

export function wrapDesktopApi(bridge: PageBridge): PageApi {
  const known = wrappers.get(bridge)
  if (known) return known
  const api = buildPageApi(bridge)
  wrappers.set(bridge, api)
  return api
}

function buildPageApi(bridge: PageBridge): PageApi {
  const main = snapshotChannel<AppSnapshot>(
    bridge.getSnapshotTransport ?? bridge.getSnapshot,
    'snapshot recovery failed',
  )
  const capsule = snapshotChannel<CapsuleWindowSnapshot>(
    bridge.getCapsuleSnapshotTransport ?? bridge.getCapsuleSnapshot,
    'capsule snapshot recovery failed',
  )
  const demoRevision = () => main.current()?.demoMode.revision
  const installUpdate = shared(async () => {
    try {
      await flushAllDrafts()
      await bridge.installUpdate()
    } catch (error) {
      console.error('[nuv-renderer] could not save drafts before update restart', error)
      throw error
    }
  })

  const plain = {
    ...bridge,
    getSnapshot: bridge.getSnapshotTransport ?? bridge.getSnapshot,
    updateNoteText: bridge.updateNoteTextTransport ?? bridge.updateNoteText,
  }
  const answeredBySnapshot = SNAPSHOT_RESULT_METHODS.filter(name => name in bridge).map(name => {
    const request = plain[name] as (...args: unknown[]) => Promise<unknown>
    const ask = async (...args: unknown[]) => {
      const answer = await request(...args)
      // The dealer's process answers some of these with something else, which nobody reads.
      return isSnapshotMessage(answer) ? main.newest(answer) : answer
    }
    return [name, ask]
  })

  return {
    ...bridge,
    ...(Object.fromEntries(answeredBySnapshot) as Pick<DesktopApi, (typeof SNAPSHOT_RESULT_METHODS)[number]>),
    saveSettings: async (settings, base, revision) =>
      main.newest(
        await bridge.saveSettings(settings, base ?? main.current()?.settings, revision ?? demoRevision()),
      ),
    authLogout: revision => bridge.authLogout(revision ?? demoRevision()),
    installUpdate,
    onSnapshot: main.subscription(bridge.onSnapshotTransport ?? bridge.onSnapshot),
    getCapsuleSnapshot: async () =>
      capsule.newest(await (bridge.getCapsuleSnapshotTransport ?? bridge.getCapsuleSnapshot)()),
    onCapsuleSnapshot: capsule.subscription(bridge.onCapsuleSnapshotTransport ?? bridge.onCapsuleSnapshot),
  }
}

function snapshotChannel<S extends Snapshot>(
  readBaseline: () => Promise<SnapshotMessage<S>>,
  recoveryFailed: string,
) {
  const receiver = new SnapshotEnvelopeReceiver<S>(readBaseline)

  async function newest(message: SnapshotMessage<S>): Promise<S> {
    await receiver.receive(message)
    return receiver.current!
  }

  return {
    current: () => receiver.current,
    newest,
    subscription:
      (subscribe: (listener: (message: SnapshotMessage<S>) => void) => () => void) =>
      (listener: (snapshot: S) => void) =>
        subscribe(message => {
          newest(message).then(listener, error => console.error(`[nuv-renderer] ${recoveryFailed}`, error))
        }),
  }
}

function isSnapshotMessage(answer: unknown): answer is SnapshotMessage<AppSnapshot> {
  return answer instanceof Object && ('__nuvSnapshot' in answer || 'uiLocale' in answer)
}

/** Whoever calls while a run goes on shares it. */
function shared(run: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null
  return () => {
    running ??= run().finally(() => {
      running = null
    })
    return running
  }
}
