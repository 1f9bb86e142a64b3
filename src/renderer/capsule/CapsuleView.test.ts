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

test('quick keys act one after the other, each on what the one before has changed', async () => {
  // Nothing is known yet of where the text will go.
  await show({ selectedNoteId: 'one', targetStatus: 'unavailable' })
  await page.press('ArrowDown', 'ArrowDown', 'Enter')
  await expect.poll(() => calls('insertNoteToCapturedTarget')).toEqual([['three']])
})

test('Enter inserts nothing where no text can go', async () => {
  await show({ selectedNoteId: 'one', targetStatus: 'secure-field' })
  await page.press('Enter', 'Tab')
  await expect.poll(() => calls('cycleCapsuleFilter')).toEqual([['next']])
  expect(await calls('insertNoteToCapturedTarget')).toEqual([])
})

test('whoever deletes a note goes on with the one that takes its place', async () => {
  await show({ selectedNoteId: 'two' })
  await show({ selectedNoteId: 'two' }, { notes: [NOTES[0], NOTES[2]] })
  await expect.poll(() => page.hear()).toBe('treeitem three')
})

test('the chosen note can be seen from the start, also below many new ones', async () => {
  const notes = Array.from({ length: 60 }, (_, index) => noteOf(`note ${index}`))
  await show({ mode: 'hidden', selectedNoteId: 'note 59' }, { notes: notes.slice(59), parked: true })
  await show({ selectedNoteId: 'note 59' }, { notes })
  expect(await page.call('isInView', '[aria-selected=true]')).toBe(true)
})

test('a pull takes a note out without opening it; a click opens it', async () => {
  await show({})
  await page.pull('.capsule-pill', { dx: -20, dy: 4 })
  await expect
    .poll(() => calls('startNativeCapsuleDrag'))
    .toMatchObject([[{ noteId: 'one', preparedPayload: { plainText: 'one' } }]])
  expect(await read('.capsule-drawer')).toEqual([])
  await page.click('.capsule-pill')
  await expect.poll(() => read('.capsule-drawer > p')).toEqual(['one'])
})

test('the files of a note stand in the order of its text, then those that it does not show', async () => {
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

test('the panel says when its first picture came and when it stood still', async () => {
  await show({}, { capsuleTransitionId: 'opening' })
  const report = { phase: 'entering', transitionId: 'opening' }
  await expect.poll(() => calls('reportCapsuleTransitionEnd')).toMatchObject([[report]])
  expect(await calls('reportCapsuleFirstFrame')).toMatchObject([[report]])
})

test('a panel that is sent away while it comes turns round where it is', async () => {
  await show({})
  const hidden = capsuleWindowSnapshotSchema.parse({ notes: NOTES })
  const { before, after } = (await page.call('turningPoint', hidden)) as Record<string, string>
  expect(after).toBe(before)
})

test('the window is asked to be as high as the notes, and lower again with fewer', async () => {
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

test('of thousands of notes only as many are drawn as a screen has room for', async () => {
  const notes = Array.from({ length: 2_000 }, (_, index) => noteOf(`note ${index}`))
  await show({}, { notes })
  await expect.poll(async () => ((await read('.capsule-pill')) as string[]).length).toBe(50)
})

test('the arrows unfold a note and fold it again, and Tab walks round in it', async () => {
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
