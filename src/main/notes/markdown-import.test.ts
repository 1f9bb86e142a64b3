import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { resolveImportAssetPath } from '#shared/notes/import-assets'
import type { MarkdownImportPick } from '#shared/notes/records'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { pickMarkdownForImport } from './markdown-import'
import { SourcePathPermits } from './source-path-permits'

let home: string
let notes: string
let desktop: FakeDesktop
let permits: SourcePathPermits

beforeEach(() => {
  home = realpathSync(mkdtempSync(path.join(tmpdir(), 'markdown-import-')))
  notes = path.join(home, 'notes')
  for (const folder of ['notes/pics', 'notes-old', 'elsewhere'])
    mkdirSync(path.join(home, folder), { recursive: true })
  desktop = installFakeDesktop()
  permits = new SourcePathPermits()
})
afterEach(() => rmSync(home, { recursive: true }))

function write(...files: string[]): void {
  for (const file of files) writeFileSync(path.join(home, file), file)
}

async function importText(markdown: string | Buffer): Promise<MarkdownImportPick> {
  const file = path.join(notes, 'trip.md')
  writeFileSync(file, markdown)
  desktop.answers.open = [file]
  return pickMarkdownForImport(desktop.dialogs, permits)
}

test('a text is imported with the linked files in its folder, and with none from anywhere else', async () => {
  write(
    'notes/map.png',
    'notes/pics/map.png',
    'notes/pics/day one.PDF',
    'notes/..plan.txt',
    'notes/drawing.svg',
  )
  write('secret.txt', 'notes-old/old.png', 'elsewhere/private.png')
  symlinkSync(path.join(home, 'elsewhere/private.png'), path.join(notes, 'linked.png'))
  symlinkSync(path.join(home, 'elsewhere'), path.join(notes, 'linked'))
  const inside = [
    './map.png',
    'map.png',
    'pics/../map.png',
    'pics/map.png',
    '<pics/day one.PDF>',
    '..plan.txt',
  ]
  const outside = [
    '../secret.txt',
    '../notes-old/old.png',
    'linked.png',
    'linked/private.png',
    '../../etc/passwd',
  ]
  const refused = [
    `${home}/secret.txt`,
    `file://${home}/secret.txt`,
    'drawing.svg',
    'missing.png',
    'pics',
    '#map.png',
  ]
  const markdown = [...inside, ...outside, ...refused].map(target => `![x](${target})`).join('\n')

  const picked = await importText(`\uFEFF${markdown}`)
  const assetPaths = ['map.png', 'pics/map.png', 'pics/day one.PDF', '..plan.txt'].map(name =>
    path.join(notes, name),
  )
  expect(picked).toEqual({ canceled: false, markdown, baseDir: notes, assetPaths })
  expect(assetPaths.map(file => permits.claim(file))).toEqual(assetPaths)
})

test('a file that is too large, or gets too large when it is decoded, is refused', async () => {
  const limit = 5 * 1024 * 1024
  expect(await importText('x'.repeat(limit))).toMatchObject({ assetPaths: [] })
  const tooLarge = { canceled: false, error: 'size-exceeded' }
  expect(await importText('x'.repeat(limit + 1))).toEqual(tooLarge)
  expect(await importText(Buffer.alloc(limit / 2, 0x80))).toEqual(tooLarge)
  desktop.answers.open = [path.join(notes, 'gone.md')]
  expect(await pickMarkdownForImport(desktop.dialogs, permits)).toEqual({ canceled: true })
})

test.each([
  ['UTF-16', Buffer.from('\uFEFF会议纪要', 'utf16le'), '会议纪要'],
  ['GB 18030', Buffer.from('\xbb\xe1\xd2\xe9\xbc\xcd\xd2\xaa', 'latin1'), '会议纪要'],
  ['damaged UTF-8', Buffer.from('会议纪要').subarray(0, -1), '会议纪\ufffd'],
  ['damaged UTF-8 of Europe', Buffer.from('für große Füße').subarray(0, -2), 'für große Fü\ufffd'],
  ['Latin-1', Buffer.from('für Müller, préféré', 'latin1'), 'für Müller, préféré'],
  ['Windows-1252', Buffer.from('\x80 5 \x96 caf\xe9', 'latin1'), '€ 5 – café'],
])('a text in %s is decoded correctly, apart from damaged bytes', async (_encoding, bytes, markdown) =>
  expect(await importText(bytes)).toMatchObject({ markdown }),
)

test.each(['[', '[](', '[](x', '[](x(', '[a](<', '\\[', '[\n'])(
  'half a megabyte of %j takes less than five seconds of processor time',
  async piece => {
    const before = process.cpuUsage()
    expect(await importText(piece.repeat(500_000 / piece.length))).toMatchObject({ assetPaths: [] })
    expect(process.cpuUsage(before).user).toBeLessThan(5_000_000)
  },
)

test.each([
  ['pic.png', '/notes/pic.png'],
  ['./sub//pic.png', '/notes/sub/pic.png'],
  ['sub\\pic.png', '/notes/sub/pic.png'],
  ['sub/../pic.png', '/notes/pic.png'],
  ['ic.png', null],
  ['../pic.png', null],
])('the link %j means the file %j', (target, file) =>
  expect(resolveImportAssetPath(target, '/notes', ['/notes/sub/pic.png', '/notes/pic.png'])).toBe(file),
)
