/*
 * Tests what the agent can do with notes and settings against real stores in a temporary folder,
 * once with the database and once with plain files. Settings, deletion, copies of attachments and
 * unsaved typing are faked, so that a test can see or steer them. Changes made directly through
 * the stores play the part of the user, while those through the API are the agent's. Much of the
 * suite checks that the agent can't overwrite words of the user that it hasn't read.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type NoteAttachment, noteEntrySchema } from '#shared/notes/records'
import type { AgentSettingsPatch } from '#shared/settings/agent-schema'
import { DEFAULT_SETTINGS, type UserSettings } from '#shared/settings/schema'
import type { AppSnapshot } from '#shared/snapshot/records'
import { type Host, initHost } from '../../base/host'
import { installFakeDesktop } from '../../base/testing/fake-desktop'
import { createStores, type DatabaseStores, type FallbackStores } from '../../database'
import { createAgentAppApi } from './app-api'
import type { AgentAppApi } from './environment'

// Every test runs with both kinds of storage, which have to look the same to the agent.
describe.each([
  ['database', false],
  ['files', true],
])('with notes in a %s', (_, forceFiles) => {
  let folder: string
  let stores: DatabaseStores | FallbackStores
  let settings: UserSettings
  let api: AgentAppApi
  const broadcastSnapshot = vi.fn(async () => ({}) as AppSnapshot)
  // Deletes nothing, so a test can still look up a note that was sent to the trash.
  const deleteNote = vi.fn(async (_id: string) => {})
  /** Saves what the user is typing while the agent works. */
  let saveDrafts: () => Promise<void>

  beforeEach(() => {
    // The mocks are shared by all tests here, so their calls are cleared to keep the counts per
    // test.
    vi.clearAllMocks()
    installFakeDesktop()
    initHost({ broadcastSnapshot } as unknown as Host)
    folder = mkdtempSync(path.join(tmpdir(), 'agent-notes-'))
    stores = createStores({ userDataFolder: folder, interfaceLanguage: () => 'en', forceFiles })
    settings = DEFAULT_SETTINGS
    saveDrafts = async () => {}
    api = createAgentAppApi({
      stores,
      settings: { read: async () => settings },
      // An update is either the new settings or a function of the current ones, and both end up in
      // the variable that read returns.
      applySettings: async update => {
        settings = typeof update === 'function' ? update(settings) : update
        return { settings } as AppSnapshot
      },
      deleteNote,
      async copyAttachment({ source: { attachmentId } }) {
        // The id "gone" plays an attachment whose file no longer exists.
        if (attachmentId === 'gone') return { ok: false, reason: 'source-missing' }
        const attachment = {
          id: `copy-of-${attachmentId}`,
          fileName: 'a.png',
          filePath: '',
        } as NoteAttachment
        return { ok: true, attachment, snapshot: {} as AppSnapshot }
      },
      // Looks up the variable at each call, so that a test can replace saveDrafts after the API
      // was created.
      saveDrafts: () => saveDrafts(),
    })
  })
  afterEach(async () => {
    // The store has to be done with its files before the folder is removed.
    if (stores.kind === 'database') stores.database.closeDatabase()
    else await stores.notes.flush()
    rmSync(folder, { recursive: true })
  })

  // Adds a note as the user would, past the agent's API. The fixed creation time lies apart from
  // the times of later changes.
  const addNote = (sessionId: string, finalText: string) =>
    stores.notes.append(
      noteEntrySchema.parse({ sessionId, finalText, rawText: '', createdAt: '2026-01-01T00:00:00.000Z' }),
    )

  test('a note that the agent writes is found, read and shown to the user', async () => {
    // The preview leaves out the title and joins the lines with single spaces, while the note
    // itself keeps the three spaces in "the   tent".
    const created = await api.createNote({ title: 'Trip', content: 'pack\nthe   tent', colorTag: 'red' })
    expect(created).toMatchObject({
      title: 'Trip',
      preview: 'pack the tent',
      colorTag: 'red',
      folderId: null,
    })
    expect(broadcastSnapshot).toHaveBeenCalledOnce()
    await api.createNote({ content: 'another tent' })

    // A note that hasn't been changed has its creation time as its version.
    expect(await api.readNote(created.id)).toMatchObject({
      html: '<h1>Trip</h1><p>pack</p><p>the   tent</p>',
      text: 'Trip\npack\nthe   tent',
      version: created.createdAt,
    })
    expect((await api.listNotes()).notes).toContainEqual(created)
    // Both words have to occur, but not side by side, so the note with "another tent" isn't found.
    expect(await api.searchNotes('pack tent')).toEqual({ notes: [created] })
    // Two notes match and the limit is 1, so a hint has to say that there are more.
    const { notes, hint } = await api.searchNotes('tent', 1)
    expect([notes.length, hint]).toEqual([1, expect.stringContaining('More notes')])
    await expect(api.createNote({ title: ' ', content: '\n' })).rejects.toThrow('requires a title or content')
  })

  test('an edit keeps the heading and the pictures, and a note without a heading gets none', async () => {
    const heading = 'T'.repeat(200)
    await addNote('titled', `<h1>${heading}</h1><p>old</p>`)
    // This note has no heading, and the edit must not turn its first line into one.
    await addNote('dictated', '<p>teh old text</p>')
    await api.updateNote({ id: 'titled', content: 'new' })
    await api.updateNote({ id: 'dictated', content: 'the old text' })
    expect(await api.readNote('titled')).toMatchObject({ html: `<h1>${heading}</h1><p>new</p>` })
    expect(await api.readNote('dictated')).toMatchObject({ html: '<p>the old text</p>' })

    const picture = '<img class="note-att-image" src="nuv-note-attachment://trip/a.png">'
    await addNote('trip', `<p>the beach</p>${picture}<p>at nooon</p>`)
    // The new content doesn't mention the picture. It is put back after "the beach", the paragraph
    // it followed before, although the text after it has changed.
    await api.updateNote({ id: 'trip', title: 'Trip', content: 'the beach\nat noon' })
    const html = `<h1>Trip</h1><p>the beach</p>${picture}<p>at noon</p>`
    expect(await api.readNote('trip')).toMatchObject({ html })
  })

  test('a note gets its own copies of files from other notes, so that it keeps them when those are deleted', async () => {
    // Notes refer to attachments in two ways: a picture by its address, and a file by attributes
    // for the attachment and its note.
    const picture = (id: string, note: string) => `<img src="nuv-note-attachment://${note}/${id}.png">`
    const file = (id: string, note: string) => `<div data-att-id="${id}" data-att-session="${note}"></div>`
    await addNote('both', picture('mine', 'both'))
    const brought = picture('b', 'old') + file('c', 'old') + picture('gone', 'old')
    await api.updateNote({ id: 'both', content: picture('mine', 'both') + brought })
    // Drops the class of file cards, which the input above doesn't have, so that the rest can be
    // compared exactly.
    const shown = async (id: string) =>
      (await stores.notes.findById(id))!.finalText.replaceAll(' class="note-att-card"', '')
    const copies = picture('copy-of-b', 'both') + file('copy-of-c', 'both')
    // The note's own picture stays as it is, and the copies point to this note. Where the copy
    // failed, the old address remains and the edit still succeeds.
    expect(await shown('both')).toBe(picture('mine', 'both') + copies + picture('gone', 'old'))

    const { id } = await api.createNote({ content: picture('b', 'old') })
    // The copy has to belong to the new note, whose id the agent couldn't know when it wrote the
    // content.
    expect(await shown(id)).toBe(picture('copy-of-b', id))
  })

  test('of many notes the agent gets the latest ones, and a hint how to find the others', async () => {
    const { id: folderId } = await stores.folders.create('Travel')
    // Two notes more than one listing returns, so noteCount says 52 while the list holds 50.
    for (let number = 0; number < 52; number++) await addNote(`n${number}`, `<p>note ${number}</p>`)
    await stores.notes.updateFolder('n7', folderId)
    const { notes, noteCount, folders, hint } = await api.listNotes()
    expect([notes.length, noteCount, folders]).toEqual([
      50,
      52,
      [{ id: folderId, name: 'Travel', noteCount: 1 }],
    ])
    expect(hint).toContain('search_notes')
    // Everything in this folder fits into the list, so there is no hint.
    expect(await api.listNotes(folderId)).toMatchObject({
      noteCount: 1,
      notes: [{ id: 'n7' }],
      hint: undefined,
    })
  })

  test('a long note is read and rewritten in parts', async () => {
    // Each line takes 43 characters plus the digits of its number, about 45,900 in all, which
    // makes three parts.
    const lines = Array.from({ length: 1000 }, (_, line) => `<p>line ${line} ${'.'.repeat(30)}</p>`)
    await addNote('diary', lines.join(''))
    const second = (await api.readNote('diary', 2))!
    expect(second).toMatchObject({ part: 2, parts: 3, hint: expect.stringContaining('part') })
    // The limit applies to the whole answer, which holds the text of the part as well as its HTML.
    expect(JSON.stringify(second).length).toBeLessThan(50_000)
    // Sends back the second part with only its first line number changed. The other two parts must
    // stay in place around it.
    await api.updateNote({ id: 'diary', part: 2, content: second.html.replace(/line \d+/, 'changed') })
    const stored = (await stores.notes.findById('diary'))!.finalText
    // The second part begins among the three-digit lines, so "line" and its number take 8
    // characters and "changed" takes 7. A difference of exactly -1 shows that nothing else was
    // lost or doubled.
    expect([stored.length - lines.join('').length, stored.match(/changed/g)]).toEqual([-1, ['changed']])
  })

  test('a note moves into a folder and out again with its text left alone', async () => {
    await addNote('note', '<p>text</p>')
    const { id: folderId } = await stores.folders.create('Travel')
    expect(await api.updateNote({ id: 'note', folderId })).toMatchObject({ folderId, colorTag: 'blue' })
    // A folder that isn't mentioned stays as it is; only an explicit null takes the note out of
    // it.
    expect(await api.updateNote({ id: 'note', colorTag: 'green' })).toMatchObject({ folderId })
    // Without a heading the first line serves as the title, so the preview, which leaves the title
    // out, is empty.
    expect(await api.updateNote({ id: 'note', folderId: null })).toMatchObject({
      folderId: null,
      colorTag: 'green',
      preview: '',
      title: 'text',
    })
  })

  test('a refused edit changes nothing', async () => {
    await addNote('note', '<p>text</p>')
    const { version } = (await api.readNote('note'))!
    // The user's change makes the version that the agent has just read outdated.
    await stores.notes.updateText('note', '<p>the user’s words</p>')
    const stored = await stores.notes.findById('note')

    // Changes the text and the color together, so that a refusal halfway through would leave a
    // trace in the stored note.
    const change = { id: 'note', content: 'new', colorTag: 'red' } as const
    await expect(api.updateNote({ ...change, ifUnmodifiedSince: version })).rejects.toThrow(
      `Conflict: the note was modified at ${stored?.updatedAt} (expected ${version})`,
    )
    await expect(api.updateNote({ ...change, folderId: 'gone' })).rejects.toThrow('Folder not found: gone')
    await expect(api.updateNote({ ...change, id: 'gone' })).rejects.toThrow('Note not found: gone')
    await expect(api.deleteNote('gone')).rejects.toThrow('Note not found: gone')
    expect(await stores.notes.findById('note')).toEqual(stored)
    // A refused edit neither tells the windows about a change nor puts anything in the trash.
    expect([broadcastSnapshot.mock.calls, deleteNote.mock.calls]).toEqual([[], []])
  })

  test('an edit fails if the user is typing in the note, and their text stays', async () => {
    await addNote('note', '<p>text</p>')
    // The user's typing reaches the store only when the API asks for the drafts, in the middle of
    // the edit. The check for a conflict therefore has to come after that.
    saveDrafts = async () => stores.notes.updateText('note', '<p>text, and more</p>')
    await expect(api.updateNote({ id: 'note', content: 'new' })).rejects.toThrow('Conflict')
    expect(await api.readNote('note')).toMatchObject({ text: 'text, and more' })
  })

  test('an edit fails if the user has changed the note since the agent read it', async () => {
    await addNote('note', '<p>text</p>')
    await api.readNote('note')
    await stores.notes.updateText('note', '<p>text, and more</p>')
    // A new title alone is accepted, since it doesn't replace the text. It must not count as
    // having read the user's change either, so the edit of the content right after it still fails.
    await api.updateNote({ id: 'note', title: 'Title' })
    await expect(api.updateNote({ id: 'note', content: 'new' })).rejects.toThrow('Conflict')
    // Reading the note again shows the agent the user's change, which allows the next edit.
    await api.readNote('note')
    // A change by the agent itself doesn't make its next edit of the note fail.
    await api.updateNote({ id: 'note', title: 'New title' })
    expect(await api.updateNote({ id: 'note', content: 'new' })).toMatchObject({ title: 'New title' })
  })

  test('a text of the user that an edit replaces goes to the trash', async () => {
    await addNote('book', '<p>Chapter one</p>')
    // The new content still contains the user's whole text, so nothing is lost and no copy is
    // needed.
    await api.updateNote({ id: 'book', content: 'Chapter one\nChapter two' })
    expect(deleteNote).not.toHaveBeenCalled()
    // The version of a note is the time of its last change, so the user's edit needs a later millisecond.
    const written = Date.now()
    await vi.waitUntil(() => Date.now() > written, { interval: 1 })
    await stores.notes.updateText('book', '<p>Chapter one</p><p>The end</p>')
    await api.readNote('book')
    // This drops what the user wrote, so a copy goes to the trash. The next edit replaces only the
    // agent's own "x" and must not add a second copy.
    await api.updateNote({ id: 'book', content: 'x' })
    await api.updateNote({ id: 'book', content: 'y' })
    expect(deleteNote).toHaveBeenCalledOnce()
    // The note in the trash is a separate one with the old text, while "book" lives on with the
    // new one.
    const copy = await stores.notes.findById(deleteNote.mock.calls[0]![0])
    expect(copy?.finalText).toBe('<p>Chapter one</p><p>The end</p>')
  })

  test('the agent can read and change only the settings that are meant for it', async () => {
    const changed = await api.updateSettings({ theme: 'dark' })
    expect(changed).toMatchObject({ theme: 'dark', speechLanguage: 'auto' })
    expect(changed).not.toHaveProperty('hotkey')
    // Compares all settings, so that a change to one the agent didn't name would show.
    expect(settings).toEqual({ ...DEFAULT_SETTINGS, theme: 'dark' })
    expect(await api.getSettings()).toEqual(changed)
    // The cast gets a setting that isn't meant for the agent past the compiler, so that the check
    // at run time is tested.
    await expect(api.updateSettings({ hotkey: 'Fn' } as AgentSettingsPatch)).rejects.toThrow('hotkey')
    await expect(api.updateSettings({})).rejects.toThrow('at least one field')
  })
})
