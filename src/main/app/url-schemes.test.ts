import { truncateSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { noteAttachmentSchema } from '#shared/notes/records'
import { WAV_HEADER_BYTES, wavHeader } from '../../../platform/runtime/capture/wav'
import { TestShell } from '../../../test/support/test-shell'
import { type DemoWorkspace, setDemoWorkspace } from '../base/demo-state'
import type { Feature } from '../base/feature'
import { noteAttachmentFiles } from '../notes/attachment-files'
import { temporaryRecordings } from '../recordings/testing/temporary-recordings'
import { urlSchemes } from './url-schemes'

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const home = temporaryRecordings()
let shell: TestShell
let schemes: NonNullable<Feature['schemes']>

beforeAll(async () => {
  const names = ['nuv-recording', 'nuv-note-recording', 'nuv-note-attachment']
  shell = await TestShell.start({
    beforeReady: ({ schemes }) => {
      for (const name of names) schemes.register(name)
    },
  })
  schemes = urlSchemes({
    schemes: shell.desktop.schemes,
    recordings: home.recordings,
    attachmentFiles: noteAttachmentFiles(home.folder),
    attachments: home.stores.attachments,
  }).schemes!
  for (const name of names) shell.desktop.schemes.handle(name, schemes[name]!)

  home.addNote('Note')
  home.addNote('other')
  home.write('secret.wav')
  home.write('recordings/both.wav')
  home.write('note-recordings/Note.ogg')
  for (const id of ['Dot', 'cut', 'unknown']) {
    home.write(`note-attachments/Note/${id}.png`)
    writeFileSync(path.join(home.folder, `note-attachments/Note/${id}.png`), PIXEL, 'base64')
  }
  home.write('note-attachments/other/Dot.png')
  for (const id of ['Dot', 'cut']) {
    const file = { fileName: `${id}.png`, filePath: '', createdAt: '2026-01-01' }
    home.stores.attachments.insert('Note', noteAttachmentSchema.parse({ id, kind: 'image', ...file }))
  }
  home.stores.database.openDatabase().exec("UPDATE attachments SET deleted_at = '2026' WHERE id = 'cut'")
  home.addNote('Trashed')
  home.write('note-attachments/Trashed/old.png')
  const old = { id: 'old', kind: 'image', fileName: 'old.png', filePath: '', createdAt: '2026-01-01' }
  home.stores.attachments.insert('Trashed', noteAttachmentSchema.parse(old))
  home.stores.notes.softDelete('Trashed')
})
afterAll(async () => {
  await shell.stop()
  home.remove()
})
afterEach(() => setDemoWorkspace(null))

async function fetchStatus(url: string): Promise<string> {
  const handler = schemes[url.slice(0, url.indexOf(':'))]!
  const response = await handler({ url, method: 'GET', headers: new Headers() })
  const text = response.status === 200 ? 'the file' : await response.text()
  await response.body?.cancel().catch(() => {})
  return `${response.status} ${text}`.trim()
}

test.each([
  ['nuv-recording://both.wav', '200 the file'],
  ['nuv-recording://both.ogg', '200 the file'],
  ['nuv-recording://bo%2Fth.wav', '200 the file'],
  ['nuv-note-recording://Note.wav', '200 the file'],
  ['nuv-recording://', '404 Not Found'],
  ['nuv-recording://missing.ogg', '404 Not Found'],
  ['nuv-recording://..', '403 Forbidden'],
  ['nuv-recording://..%2Fsecret.wav', '404 Not Found'],
  ['nuv-note-attachment://Note/Dot.png', '200 the file'],
  ['nuv-note-attachment://Note/cut.png', '200 the file'],
  ['nuv-note-attachment://Trashed/old.png', '200 the file'],
  ['nuv-note-attachment://Note/unknown.png', '404 Not Found'],
  ['nuv-note-attachment://Note/missing.png', '404 Not Found'],
  ['nuv-note-attachment://other/Dot.png', '403 Forbidden'],
  ['nuv-note-attachment://Note/more/Dot.png', '403 Forbidden'],
  ['nuv-note-attachment://..%2Fsecret.wav', '403 Forbidden'],
])('%s is answered by %s', async (url, answer) => {
  expect(await fetchStatus(url)).toBe(answer)
})

test('an attachment is served with the type of its extension, and can’t run scripts', async () => {
  const request = { url: 'nuv-note-attachment://Note/Dot.png', method: 'GET', headers: new Headers() }
  const { headers } = await schemes['nuv-note-attachment']!(request)
  expect(Object.fromEntries(headers)).toMatchObject({
    'content-type': 'image/png',
    'x-content-type-options': 'nosniff',
    'content-security-policy': "default-src 'none'; sandbox",
  })
})

test('in demo mode recordings aren’t served, but attachments are', async () => {
  setDemoWorkspace({ locale: 'en' } as unknown as DemoWorkspace)
  expect(await fetchStatus('nuv-recording://both.wav')).toBe('404')
  expect(await fetchStatus('nuv-note-attachment://Note/Dot.png')).toBe('200 the file')
})

test('a page can play a long recording from any position, and show an attachment', async () => {
  const soundBytes = 30 * 60 * 32_000
  const file = path.join(home.recordings.getRecordingsDir(), 'Long.wav')
  writeFileSync(file, wavHeader(soundBytes))
  truncateSync(file, WAV_HEADER_BYTES + soundBytes)
  const { page } = await shell.open()
  const seen = await shell.run(
    page,
    `(async () => {
      const happens = (target, event) => new Promise((resolve, reject) => {
        target.addEventListener(event, resolve, { once: true })
        target.addEventListener('error', () => reject(new Error(event + ' never came')), { once: true })
      })
      const player = new Audio('nuv-recording://Long.ogg')
      await happens(player, 'loadedmetadata')
      player.currentTime = 1500
      await player.play()
      await happens(player, 'timeupdate')
      player.pause()
      const image = new Image()
      image.src = 'nuv-note-attachment://Note/Dot.png'
      await happens(image, 'load')
      return { duration: player.duration, isLate: player.currentTime >= 1500, width: image.naturalWidth }
    })()`,
  )
  expect(seen).toEqual({ duration: 1800, isLate: true, width: 1 })
})
