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
import type { NoteTextChange } from '#shared/notes/requests'
import type { PhrasesSnapshot } from '#shared/phrases/records'
import type { Snapshot, SnapshotListName } from '#shared/snapshot/envelope'
import { SnapshotEnvelopeReceiver, type SnapshotSource, withWholeSnapshots } from '#shared/snapshot/receiver'
import type { AppSnapshot, CapsuleWindowSnapshot } from '#shared/snapshot/records'
import { changeOfLongText } from '#shared/text/text-change'
import { flushAllDrafts } from './draft-flushers'

/** The record that a window's bridge gives its page, with or without the snapshots as they were sent. */
export type PageBridge = (PlainDesktopApi | DesktopApi) & Partial<SnapshotTransportApi & DraftSavingApi>
export type PageApi = DesktopApi & Partial<DraftSavingApi> & ListArrival & { __dev?: DesktopDevApi }

/** After a start, long lists of the snapshot come little by little. */
export interface ListArrival {
  hasWholeList(name: SnapshotListName): boolean
  /** The rest comes faster, at the cost of what the user does meanwhile. */
  hurryLists(isHurried: boolean): void
}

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
  const readMain = bridge.getSnapshotTransport ?? bridge.getSnapshot
  const readCapsule = bridge.getCapsuleSnapshotTransport ?? bridge.getCapsuleSnapshot
  let isHurried = false
  const main = new SnapshotEnvelopeReceiver<AppSnapshot>({
    readBaseline: readMain,
    readOn: unhurried(
      () => bridge.refresh(),
      () => isHurried,
    ),
  })
  const capsule = new SnapshotEnvelopeReceiver<CapsuleWindowSnapshot>({
    readBaseline: (held = 0) => readCapsule(held),
    readOn: unhurried(() => readCapsule()),
  })
  const phrases = new SnapshotEnvelopeReceiver<PhrasesSnapshot>({
    readBaseline: bridge.phrasesGetState,
    readOn: bridge.phrasesGetState,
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

/** To hand over a long text takes longer than a frame, and somebody may be typing. Most of it the process has. */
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

/** Rests before each request for as long as the last one took: the other half is for what the user does meanwhile. */
function unhurried<S extends Snapshot>(
  request: SnapshotSource<S>['readOn'],
  isHurried = () => false,
): SnapshotSource<S>['readOn'] {
  let rest = 0
  return async held => {
    if (!isHurried()) await new Promise(resolve => setTimeout(resolve, rest))
    const start = performance.now()
    const answer = await request(held)
    rest = performance.now() - start
    return answer
  }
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
