// `getDesktopApi` gives page code the connection to its main process. All snapshots that a page receives, in
// responses or events, pass through the decoders here, so that no component gets an older snapshot after a
// newer one.
import {
  buildDesktopApi,
  type DesktopApi,
  type DesktopDevApi,
  type EncodedDesktopApi,
  type SnapshotTransportApi,
} from '#shared/desktop-api'
import type { PageTransport } from '#shared/ipc/bridge-host'
import type { DraftSavingApi } from '#shared/ipc/draft-saving'
import type { NoteTextChange } from '#shared/notes/requests'
import type { PhrasesSnapshot } from '#shared/phrases/records'
import type { Snapshot, SnapshotListName } from '#shared/snapshot/envelope'
import { SnapshotEnvelopeReceiver, type SnapshotSource, withWholeSnapshots } from '#shared/snapshot/receiver'
import type { AppSnapshot, CapsuleWindowSnapshot } from '#shared/snapshot/records'
import { changeOfLongText } from '#shared/text/text-change'
import { flushAllDrafts } from './draft-flushers'

/**
 * The object that a window's bridge script gives its page. The `…Transport` methods return snapshots as they
 * were sent, not yet decoded; not every bridge has them.
 */
export type PageBridge = (EncodedDesktopApi | DesktopApi) & Partial<SnapshotTransportApi & DraftSavingApi>
export type PageApi = DesktopApi & Partial<DraftSavingApi> & ListArrival & { __dev?: DesktopDevApi }

/** Tells whether long lists of the snapshot are complete: after a start, they arrive in parts. */
export interface ListArrival {
  hasWholeList(name: SnapshotListName): boolean
  /** `true` requests the missing parts of lists without pauses, at the expense of the user's actions. */
  hurryLists(isHurried: boolean): void
}

const wrappers = new WeakMap<PageBridge, PageApi>()

/** Returns the page's connection to the main process, or `null` when there is none. */
export function getDesktopApi(): PageApi | null {
  const page = globalThis as { nuv?: PageBridge; __desktopBridge?: PageTransport }
  if (page.nuv) return wrapDesktopApi(page.nuv)
  // Without a bridge script, uses the desktop's message transport, if the page has direct access to it.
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
  const readMain = bridge.getSnapshotTransport ?? bridge.getSnapshot
  const readCapsule = bridge.getCapsuleSnapshotTransport ?? bridge.getCapsuleSnapshot
  let isHurried = false
  const main = new SnapshotEnvelopeReceiver<AppSnapshot>({
    readBaseline: readMain,
    requestNext: withPauses(
      () => bridge.refresh(),
      () => isHurried,
    ),
  })
  const capsule = new SnapshotEnvelopeReceiver<CapsuleWindowSnapshot>({
    readBaseline: (held = 0) => readCapsule(held),
    requestNext: withPauses(() => readCapsule()),
  })
  const phrases = new SnapshotEnvelopeReceiver<PhrasesSnapshot>({
    readBaseline: bridge.phrasesGetState,
    requestNext: bridge.phrasesGetState,
  })
  const sent = { ...bridge, updateNoteText: bridge.updateNoteTextTransport ?? bridge.updateNoteText }
  const ofPhrases = Object.entries(bridge).filter(([name]) => name.startsWith('phrases'))
  const whole = {
    ...withWholeSnapshots(sent, main),
    ...withWholeSnapshots(Object.fromEntries(ofPhrases), phrases),
  } as PageApi
  const demoRevision = () => main.current?.demoMode.revision
  const updateNoteText: PageApi['updateNoteText'] = async note => {
    const change = changeOfNoteText(main.current, note)
    return (change && (await whole.changeNoteText(change))) ?? whole.updateNoteText(note)
  }
  const installUpdate = shared(async () => {
    try {
      await flushAllDrafts()
      await bridge.installUpdate()
    } catch (error) {
      console.error('[nuv-renderer] could not save drafts before update restart', error)
      throw error
    }
  })

  return {
    ...whole,
    getSnapshot: () => main.read(),
    hasWholeList: name => main.hasWhole(name),
    hurryLists(isWanted) {
      isHurried = isWanted
    },
    saveSettings: (settings, base, revision) =>
      whole.saveSettings(settings, base ?? main.current?.settings, revision ?? demoRevision()),
    authLogout: revision => bridge.authLogout(revision ?? demoRevision()),
    installUpdate,
    updateNoteText,
    onSnapshot: listener =>
      main.follow(bridge.onSnapshotTransport ?? bridge.onSnapshot, listener, logAs('snapshot')),
    phrasesGetState: () => phrases.read(),
    onPhrasesChanged: listener => phrases.follow(bridge.onPhrasesChanged, listener, logAs('phrases')),
    getCapsuleSnapshot: () => capsule.read(),
    onCapsuleSnapshot: listener =>
      capsule.follow(
        bridge.onCapsuleSnapshotTransport ?? bridge.onCapsuleSnapshot,
        listener,
        logAs('capsule snapshot'),
      ),
  }
}

/**
 * The change to a long note, if the main process already has most of the text. Sending the whole text would
 * take longer than a frame, while the user may be typing.
 */
function changeOfNoteText(
  snapshot: AppSnapshot | undefined,
  { sessionId, finalText }: { sessionId: string; finalText: string },
): NoteTextChange | undefined {
  const held = snapshot?.notes.find(note => note.sessionId === sessionId)
  const change = held && changeOfLongText(held.finalText, finalText)
  return change && { sessionId, change, of: { updatedAt: held.updatedAt, length: held.finalText.length } }
}

const logAs = (what: string) => (error: unknown) =>
  console.error(`[nuv-renderer] ${what} recovery failed`, error)

/** Requests parts of a snapshot with pauses as long as the last request took, to leave the user time. */
function withPauses<S extends Snapshot>(
  request: SnapshotSource<S>['requestNext'],
  isHurried = () => false,
): SnapshotSource<S>['requestNext'] {
  let rest = 0
  return async held => {
    if (!isHurried()) await new Promise(resolve => setTimeout(resolve, rest))
    const start = performance.now()
    const answer = await request(held)
    rest = performance.now() - start
    return answer
  }
}

/** Wraps `run` so that calls during a run start no second one, but share its result. */
function shared(run: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null
  return () => {
    running ??= run().finally(() => {
      running = null
    })
    return running
  }
}
