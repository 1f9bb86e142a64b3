import path from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { CapsuleState } from '#shared/capsule/records'
import { buildAttachmentUrl } from '#shared/notes/attachment-url'
import type { NoteAttachment, NoteEntry } from '#shared/notes/records'
import { capsuleWindowSnapshotSchema } from '#shared/snapshot/records'
import { SourcePage } from '../../../test/support/source-page'

let page: SourcePage
beforeAll(async () => {
  page = await SourcePage.open(path.join(import.meta.dirname, '../../../test/pages/capsule.tsx'))
})
afterAll(() => page?.close())

const NOTES = ['one', 'two', 'three'].map(text => noteOf(text))

function noteOf(text: string, members: Partial<NoteEntry> = {}): object {
  return { sessionId: text, createdAt: '2026-01-01T00:00:00Z', rawText: '', finalText: text, ...members }
}

function show(capsule: Partial<CapsuleState>, members: object = {}) {
  const snapshot = { notes: NOTES, capsule: { mode: 'pinned', ...capsule }, ...members }
  return page.call('show', capsuleWindowSnapshotSchema.parse(snapshot))
}

type Call = [name: string, ...args: unknown[]]
const seenCalls: Call[] = []
const calls = async (name: string) => {
  seenCalls.push(...((await page.call('takeCalls')) as Call[]))
  return seenCalls.filter(call => call[0] === name).map(([, ...args]) => args)
}
const read = (selector: string) => page.call('read', selector)

beforeEach(async () => {
  await show({ mode: 'hidden' }, { parked: true })
  await page.call('takeCalls')
  seenCalls.length = 0
})

test('keys pressed in quick succession act one after the other, each on the result of the previous one', async () => {
  // The main process hasn't reported yet whether the focused application takes text.
  await show({ selectedNoteId: 'one', targetStatus: 'unavailable' })
  await page.press('ArrowDown', 'ArrowDown', 'Enter')
  await expect.poll(() => calls('insertNoteToCapturedTarget')).toEqual([['three']])
})

test('Enter doesn’t insert a note into a password field', async () => {
  await show({ selectedNoteId: 'one', targetStatus: 'secure-field' })
  await page.press('Enter', 'Tab')
  await expect.poll(() => calls('cycleCapsuleFilter')).toEqual([['next']])
  expect(await calls('insertNoteToCapturedTarget')).toEqual([])
})

test('after the selected note was deleted, the note that takes its place is selected', async () => {
  await show({ selectedNoteId: 'two' })
  await show({ selectedNoteId: 'two' }, { notes: [NOTES[0], NOTES[2]] })
  await expect.poll(() => page.hear()).toBe('treeitem three')
})

test('the selected note is visible as soon as the capsule opens, even below many new notes', async () => {
  const notes = Array.from({ length: 60 }, (_, index) => noteOf(`note ${index}`))
  await show({ mode: 'hidden', selectedNoteId: 'note 59' }, { notes: notes.slice(59), parked: true })
  await show({ selectedNoteId: 'note 59' }, { notes })
  expect(await page.call('isInView', '[aria-selected=true]')).toBe(true)
})

test('dragging a note doesn’t expand it, a click does', async () => {
  await show({})
  await page.pull('.capsule-pill', { dx: -20, dy: 4 })
  await expect
    .poll(() => calls('startNativeCapsuleDrag'))
    .toMatchObject([[{ noteId: 'one', preparedPayload: { plainText: 'one' } }]])
  expect(await read('.capsule-drawer')).toEqual([])
  await page.click('.capsule-pill')
  await expect.poll(() => read('.capsule-drawer > p')).toEqual(['one'])
})

test('attachments are shown in the order of the note’s text, followed by those that the text doesn’t contain', async () => {
  const attachments = ['orphan.txt', 'card.pdf', 'twice.png'].map(
    fileName =>
      ({ id: fileName.slice(0, 4), kind: 'file', fileName, filePath: '', createdAt: '' }) as NoteAttachment,
  )
  const image = `<img class="note-att-image" src="${buildAttachmentUrl('files', attachments[2]!)}">`
  const finalText = `${image}<p>words</p>${image}<div class="note-att-card" data-att-id="card"></div>`
  await show({}, { notes: [noteOf('files', { finalText, attachments })] })
  await page.click('.capsule-pill')
  await expect.poll(() => read('.capsule-tile')).toEqual(['PNG', 'PNG', 'PDF', 'TXT'])
})

test('the panel reports its first frame and the end of its animation', async () => {
  await show({}, { capsuleTransitionId: 'opening' })
  const report = { phase: 'entering', transitionId: 'opening' }
  await expect.poll(() => calls('reportCapsuleTransitionEnd')).toMatchObject([[report]])
  expect(await calls('reportCapsuleFirstFrame')).toMatchObject([[report]])
})

test('a panel that is closed while it is opening moves back from where it is', async () => {
  await show({})
  const hidden = capsuleWindowSnapshotSchema.parse({ notes: NOTES })
  const { before, after } = (await page.call('turningPoint', hidden)) as Record<string, string>
  expect(after).toBe(before)
})

test('the page requests a window as high as the notes, and a lower one for fewer notes', async () => {
  const heightWith = async (notes: object[]) => {
    await show({}, { notes })
    await expect.poll(() => calls('updateCapsuleContentHeight')).not.toEqual([])
    const [height] = (await calls('updateCapsuleContentHeight')).at(-1) as [number]
    seenCalls.length = 0
    return height
  }
  const many = Array.from({ length: 30 }, (_, index) => noteOf(`note ${index}`))
  const high = await heightWith(many)
  expect(high - (await heightWith(many.slice(0, 10)))).toBe(20 * 40)
})

test('of thousands of notes only 50 are rendered at first', async () => {
  const notes = Array.from({ length: 2_000 }, (_, index) => noteOf(`note ${index}`))
  await show({}, { notes })
  await expect.poll(async () => ((await read('.capsule-pill')) as string[]).length).toBe(50)
})

test('the arrow keys expand and collapse a note, and Tab moves the focus around within it', async () => {
  const finalText = '<h1>Shopping</h1><p>Bread and milk</p>'
  await show({ selectedNoteId: 'list' }, { notes: [...NOTES, noteOf('list', { finalText, isPinned: true })] })
  expect(await page.hear()).toBe('treeitem Shopping, Pinned')
  await page.press('ArrowRight')
  await expect.poll(() => read('.capsule-drawer__title')).toEqual(['Shopping'])
  const heard: string[] = []
  for (let stop = 0; stop < 7; stop++) {
    await page.press('Tab')
    heard.push(await page.hear())
  }
  expect(heard.slice(0, 3)).toEqual(['button Collapse', 'paragraph Shopping Bread and milk', 'button Delete'])
  expect(heard.at(-1)).toBe('treeitem Shopping, Pinned')
  await page.press('Tab', 'Tab', 'Tab', 'Enter')
  await expect.poll(() => calls('deleteNote')).toEqual([['list']])
  expect(await calls('insertNoteToCapturedTarget')).toEqual([])

  await page.press('ArrowLeft', 'Tab')
  await expect.poll(() => calls('cycleCapsuleFilter')).toEqual([['next']])
  expect([await read('.capsule-drawer'), await page.hear()]).toEqual([[], 'treeitem Shopping, Pinned'])
})
