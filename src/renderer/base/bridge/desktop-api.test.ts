/*
 * Tests the API that wraps a page's bridge, with functions in place of the main process: `answers`
 * holds the responses by channel, and `emit` sends events. The tests look both at what the page
 * gets, such as the newest snapshot, and at what is sent for it. Draft flushers are registered
 * outside the API object, so tests that add some also remove them, or later tests would run them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { buildDesktopApi } from '#shared/desktop-api'
import { noteEntrySchema } from '#shared/notes/records'
import { EMPTY_PHRASES_SNAPSHOT, type Phrase } from '#shared/phrases/records'
import { SnapshotEnvelopeEncoder, stampSnapshotRevision } from '#shared/snapshot/envelope'
import type { AppSnapshot } from '#shared/snapshot/records'
import { sampleSnapshot } from '../../../main/base/testing/sample-snapshot'
import { wrapDesktopApi } from './desktop-api'
import { registerDraftFlusher, saveDraftsOnRequest } from './draft-flushers'

/** The API of a page whose requests are answered by the functions in `answers`, one for each channel. */
function fakePage(answers: Record<string, (...args: unknown[]) => unknown> = {}) {
  // Holds one listener per channel; a second subscription to a channel replaces the first.
  const listeners = new Map<string, (payload: unknown) => void>()
  // The arguments of a request arrive as one array, which is why expectations have the form
  // `(channel, [arguments])`. A channel without an answer resolves to `undefined`.
  const invoke = vi.fn(async (channel: string, args: unknown[]) => answers[channel]?.(...args))
  // The real builder runs on the fake transport, so the tests see the channels and arguments that
  // the API really uses.
  const bridge = buildDesktopApi({
    invoke,
    send: vi.fn(),
    sendSync: vi.fn(),
    on(channel, listener) {
      listeners.set(channel, listener)
      return () => listeners.delete(channel)
    },
  })
  return {
    bridge,
    api: wrapDesktopApi(bridge),
    invoke,
    emit: (channel: string, payload: unknown) => listeners.get(channel)?.(payload),
  }
}

/**
 * The order of calls matters: of two snapshots stamped here, the later one counts as newer.
 */
const stamped = (members: Partial<AppSnapshot>) => stampSnapshotRevision(sampleSnapshot(members))

// Silences the error logged when an update can't be installed. `void` is needed because Vitest
// would take a returned function, such as the spy, for a cleanup and call it after the test.
beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue())

test('wrapping the same bridge again gives the same API, so all components share the newest snapshot', () => {
  const { bridge, api } = fakePage()
  expect(wrapDesktopApi(bridge)).toBe(api)
})

test('a response that arrives after a newer snapshot returns the newer one', async () => {
  const older = stamped({ partialText: 'older' })
  const newer = stamped({ partialText: 'newer' })
  const { api, emit } = fakePage({ 'nuv:delete-note': () => older })
  const seen = vi.fn()
  api.onSnapshot(seen)
  // The newer snapshot arrives as an event before the deletion is answered with the older one.
  emit('nuv:snapshot', new SnapshotEnvelopeEncoder().encode(newer))
  expect((await api.deleteNote('note')).partialText).toBe('newer')
  expect(seen.mock.lastCall?.[0].partialText).toBe('newer')
})

test('of a long note only the change is sent, but the whole text if the note was changed elsewhere', async () => {
  // 1000 times five characters give a text of 5000, long enough to be sent as a change.
  const finalText = 'word '.repeat(1000)
  const note = noteEntrySchema.parse({ sessionId: 'n', createdAt: '', rawText: '', finalText })
  let answer: AppSnapshot | null = null
  const { api, invoke } = fakePage({
    'nuv:get-snapshot': () => stamped({ notes: [note] }),
    'nuv:change-note-text': () => answer,
    'nuv:update-note-text': () => stamped({ partialText: 'whole' }),
  })
  // The change is computed against the snapshot that the page holds. Without this read there would
  // be no note to compare with, and the whole text would be sent.
  await api.getSnapshot()
  const request = { sessionId: 'n', finalText: `${finalText}more` }
  // This answer still contains the old text, so the second update below computes the same change
  // again.
  answer = stamped({ notes: [note], partialText: 'changed' })
  expect((await api.updateNoteText(request)).partialText).toBe('changed')
  // Appending `more` removes nothing and inserts at 5000, the end of the old text. `of` names the
  // text that the change applies to, by its time of update and its length.
  const change = { start: 5000, removed: 0, inserted: 'more' }
  const changed = { sessionId: 'n', change, of: { updatedAt: undefined, length: 5000 } }
  expect(invoke).toHaveBeenLastCalledWith('nuv:change-note-text', [changed])
  // `null` means that the change was not applied, and makes the API send the whole text instead.
  answer = null
  expect((await api.updateNoteText(request)).partialText).toBe('whole')
  expect(invoke).toHaveBeenLastCalledWith('nuv:update-note-text', [request])
})

test('a response that is no snapshot is returned unchanged', async () => {
  const { api } = fakePage({ 'nuv:close-dealer-windows': () => null })
  expect(await api.closeDealerWindows()).toBeNull()
})

test('saving settings also sends the last stored settings and the demo revision', async () => {
  // Revision 0 has to be sent like any other number; a check for truthiness would drop it.
  const snapshot = stamped({ demoMode: { active: false, locale: null, revision: 0 } })
  const { api, invoke } = fakePage({
    'nuv:get-snapshot': () => snapshot,
    'nuv:save-settings': () => stamped({}),
  })
  await api.getSnapshot()
  const draft = { ...snapshot.settings, theme: 'dark' as const }
  // Only the draft is passed. The API adds the settings and the demo revision from the snapshot it
  // read before.
  await api.saveSettings(draft)
  expect(invoke).toHaveBeenLastCalledWith('nuv:save-settings', [draft, snapshot.settings, 0])
  await api.authLogout()
  expect(invoke).toHaveBeenLastCalledWith('nuv:auth-logout', [0])
})

test('an update is installed once, after all drafts are saved, and not at all if saving one fails', async () => {
  const { api, invoke } = fakePage()
  let finish = () => {}
  // Saving stays pending until `finish` is called, which leaves time to check that nothing is
  // installed yet.
  const save = vi.fn(() => new Promise<void>(resolve => (finish = resolve)))
  const forget = registerDraftFlusher(save)
  // The second call comes while the first is running and shares its run, so the drafts are saved
  // once.
  const installs = [api.installUpdate(), api.installUpdate()]
  expect(invoke).not.toHaveBeenCalled()
  finish()
  await Promise.all(installs)
  expect(save).toHaveBeenCalledOnce()
  expect(invoke).toHaveBeenCalledExactlyOnceWith('nuv:install-update', [])
  forget()

  const forgetFailing = registerDraftFlusher(() => Promise.reject(new Error('disk full')))
  await expect(api.installUpdate()).rejects.toThrow('disk full')
  // The one call counted here is the earlier installation; the failed attempt added none.
  expect(invoke).toHaveBeenCalledOnce()
  forgetFailing()
})

test('before quitting, the main process is answered when every draft is saved or has failed', async () => {
  // Collects the functions that finish the second draft, so that the test decides when it is
  // saved.
  const answers: (() => void)[] = []
  const failing = vi.fn(() => Promise.reject(new Error('offline')))
  const undo = [
    registerDraftFlusher(failing),
    registerDraftFlusher(() => new Promise<void>(resolve => answers.push(resolve))),
  ]
  const notifyDraftsSaved = vi.fn()
  // Replaced by the real listener as soon as `saveDraftsOnRequest` subscribes.
  let ask = (_isPageEnding: boolean) => {}
  saveDraftsOnRequest({
    notifyDraftsSaved,
    onSaveDrafts(listener) {
      ask = listener
      return () => {}
    },
  })
  ask(true)
  expect(failing).toHaveBeenCalledWith(true)
  // Lets pending promise callbacks run first, so that an answer sent too early would be noticed.
  await new Promise(resolve => setImmediate(resolve))
  expect(notifyDraftsSaved).not.toHaveBeenCalled()
  // The first draft has already failed, so saving this one settles the last and lets the answer go
  // out.
  answers[0]!()
  await vi.waitFor(() => expect(notifyDraftsSaved).toHaveBeenCalledOnce())
  undo.forEach(forget => void forget())
})

test('phrases arrive in snapshots of their own, and unchanged phrases stay the same objects', async () => {
  const phrase = (id: string) => ({ id, text: id, pendingOp: null }) as Phrase
  const { sync } = EMPTY_PHRASES_SNAPSHOT
  const [a, b] = [phrase('a'), phrase('b')]
  const encoder = new SnapshotEnvelopeEncoder()
  const { api, emit } = fakePage({
    'nuv:phrases:get-state': held =>
      encoder.encode({ groups: [], phrases: [a], sync }, { held: Number(held ?? 0) }),
    'nuv:phrases:create': () => encoder.encode({ groups: [], phrases: [b, a], sync }),
    'nuv:get-snapshot': () => stamped({ partialText: 'heard' }),
  })
  const seen = vi.fn()
  api.onPhrasesChanged(seen)
  const before = await api.phrasesGetState()
  // Reads a main snapshot between two phrase snapshots, to show that it doesn't disturb what the
  // page holds of the phrases.
  await api.getSnapshot()
  const after = await api.phrasesCreate({ text: 'b' })
  expect(after.phrases).toEqual([b, a])
  // `toBe` compares identity: `a` moved from index 0 to 1 but must still be the object that the
  // page got before.
  expect(after.phrases[1]).toBe(before.phrases[0])
  emit('nuv:phrases:changed', encoder.encode({ groups: [], phrases: [b], sync }))
  // The listener may be called only after the event was handled asynchronously, so the test waits
  // for it.
  await vi.waitFor(() => expect(seen).toHaveBeenLastCalledWith({ groups: [], phrases: [b], sync }))
})
