import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { DraggedFiles } from './dragged-files'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'dragged-files-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

function keep(id: string): string {
  const file = path.join(folder, id)
  writeFileSync(file, id)
  return file
}

test('files are handed out under the names that the user knows, and missing files are left out', async () => {
  const files = new DraggedFiles(folder)
  const handedOut = await files.handOut([
    { path: keep('1'), displayName: 'plan.pdf' },
    { path: keep('2'), displayName: '../plan.pdf' },
    { path: path.join(folder, 'gone'), displayName: 'gone.pdf' },
  ])
  expect(handedOut.map(file => [path.basename(file), readFileSync(file, 'utf8')])).toEqual([
    ['plan.pdf', '1'],
    ['plan-2.pdf', '2'],
  ])
  // The first files stay when more are handed out: another application may still be reading them.
  await files.handOut([{ path: keep('3'), displayName: 'plan.pdf' }])
  expect(handedOut.every(existsSync)).toBe(true)
  await files.clear()
  expect(handedOut.some(existsSync)).toBe(false)
})

test('if no folder can be created, the stored file itself is handed out', async () => {
  const kept = keep('1')
  expect(await new DraggedFiles(kept).handOut([{ path: kept, displayName: 'plan.pdf' }])).toEqual([kept])
})
