import { beforeEach, expect, test, vi } from 'vitest'
import type { DropReception } from '#desktop/contract'
import { buildCapsuleDragPayload } from '#shared/capsule/drag-payload'
import { insertTargetStateSchema } from '#shared/dictation/records'
import { noteEntrySchema } from '#shared/notes/records'
import { type Host, initHost } from '../../base/host'
import { mainState } from '../../base/state'
import { type FakeDesktop, installFakeDesktop } from '../../base/testing/fake-desktop'
import { FakePage } from '../../base/testing/fake-pages'
import { sampleSnapshot } from '../../base/testing/sample-snapshot'
import type { CapsuleHostState } from '../window-host'
import { CapsuleDrag } from './capsule-drag'

const point = { x: 300, y: 200 }
const picture = { id: 'p', kind: 'image', fileName: 'p.png', filePath: '/p.png', createdAt: '' }
const note = noteEntrySchema.parse({
  ...{ sessionId: 'a', createdAt: '', rawText: '', finalText: '<p>A &amp; B</p>' },
  attachments: [picture],
})

let desktop: FakeDesktop
let steps: string[]
let isPasted: boolean
let application: string
/** Whether the site at the point of the drop takes the text. `null` when the user sees no site there. */
let site: boolean | null

const host = {
  hostState: 'visible' as CapsuleHostState,
  staysOpenDuring: <Result>(delivery: () => Promise<Result>) => delivery(),
  hideCapsuleTemporarily() {
    host.hostState = 'temporarily-hidden'
    return true
  },
  showCapsuleVisible() {
    host.hostState = 'visible'
  },
  markCapsuleParked() {
    host.hostState = 'parked'
  },
  closeCapsule() {
    host.hostState = 'closing'
  },
  layoutCapsuleWindow() {},
  nextCapsuleHydrateGeneration: () => 1,
  showCapsuleInactive() {},
}
const target = () => insertTargetStateSchema.parse({ bundleId: application, focusToken: 'pointed-1' })
const runtime = {
  probeTargetAtPoint: async () => target(),
  async focusPoint() {
    steps.push(`click while ${host.hostState}`)
    return { ...target(), focusToken: 'focused-1' }
  },
  async paste({ text, files, focusSnapshot }: { text?: string; files?: string[]; focusSnapshot: string }) {
    steps.push(`${files ?? text} to ${focusSnapshot}`)
    return isPasted
  },
}

beforeEach(() => {
  desktop = installFakeDesktop()
  initHost({ broadcastSessionSnapshot() {} } as Partial<Host> as Host)
  mainState.capsuleWindow = desktop.windows.create({ width: 1, height: 1, page: {} })
  mainState.lastBroadcastedSnapshot = sampleSnapshot({ notes: [note] })
  mainState.capsuleSnapshot.mode = 'pinned'
  host.hostState = 'visible'
  steps = []
  isPasted = true
  application = 'editor'
  site = null
})

const drag = () =>
  new CapsuleDrag({
    host,
    runtime,
    async pasteIntoSite(point, text) {
      if (site !== null) steps.push(`${text} to the site at ${point.x}, ${point.y}`)
      return site
    },
    files: { handOut: async files => files.map(({ displayName }) => displayName) },
  })

/** Drags a note and drops it at once on an application that reacts with `reception`. */
function pull(dragging: CapsuleDrag, reception: DropReception | Promise<DropReception>): Promise<void> {
  desktop.drags = { startDrag: async () => ({ point, reception: Promise.resolve(reception) }) }
  return dragging.startCapsuleNativeDrag(new FakePage(9), {
    noteId: 'a',
    preparedPayload: buildCapsuleDragPayload(note),
  })
}

test('text and picture are pasted one after the other where the note was dropped, while the capsule is hidden', async () => {
  await pull(drag(), 'to-be-pasted')
  await vi.waitFor(() => expect(host.hostState).toBe('parked'))
  expect(steps).toEqual(['click while temporarily-hidden', 'A & B to focused-1', 'p.png to focused-1'])
  expect(mainState.capsuleSnapshot).toMatchObject({ mode: 'hidden', draggingNoteId: null })
})

test('a note that the application has taken itself is not pasted as well', async () => {
  await pull(drag(), 'taken')
  await vi.waitFor(() => expect(host.hostState).toBe('closing'))
  expect(steps).toEqual([])
})

test('a chat application gets the text in its only field, wherever in the window the note was dropped', async () => {
  application = 'Slack'
  await pull(drag(), 'refused')
  await vi.waitFor(() => expect(host.hostState).toBe('parked'))
  expect(steps[0]).toBe('A & B to pointed-1')
})

test('a site of the parallel search gets the text pasted, unless it has taken the drop itself', async () => {
  site = true
  mainState.lastBroadcastedSnapshot = sampleSnapshot({ notes: [{ ...note, attachments: [] }] })
  await pull(drag(), 'taken')
  await vi.waitFor(() => expect(host.hostState).toBe('closing'))
  expect(steps).toEqual([])

  host.hostState = 'visible'
  await pull(drag(), 'refused')
  await vi.waitFor(() => expect(host.hostState).toBe('closing'))
  expect(steps).toEqual(['A & B to the site at 300, 200'])
})

test('a failed drop is reported in the capsule if that is pinned, otherwise by a toast', async () => {
  isPasted = false
  await pull(drag(), 'to-be-pasted')
  await vi.waitFor(() => expect(mainState.capsuleSnapshot.errorMessage).toContain('not be inserted'))
  expect([mainState.capsuleSnapshot.mode, host.hostState]).toEqual(['pinned', 'visible'])

  mainState.capsuleSnapshot.mode = 'peek'
  await pull(drag(), 'refused')
  await vi.waitFor(() => expect(mainState.hudNotice?.message).toBe('Nothing here takes the note.'))
  expect(mainState.hudNotice?.presentation).toBe('toast')
})

test('a new drag cancels the delivery of the previous one', async () => {
  const dragging = drag()
  let answer = (_: DropReception) => {}
  await pull(dragging, new Promise(resolve => (answer = resolve)))
  await pull(dragging, 'taken')
  answer('to-be-pasted')
  await vi.waitFor(() => expect(host.hostState).toBe('visible'))
  expect(steps).toEqual([])
})

test('where nothing can be dragged out of a window, the capsule suggests Enter instead', async () => {
  await drag().startCapsuleNativeDrag(new FakePage(9), {
    noteId: 'a',
    preparedPayload: buildCapsuleDragPayload(note),
  })
  expect(mainState.capsuleSnapshot).toMatchObject({
    mode: 'pinned',
    errorMessage: expect.stringContaining('Enter'),
  })
})
