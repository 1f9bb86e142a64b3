import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { placeWholeFile } from './whole-file'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'whole-file-'))
  writeFileSync(path.join(folder, 'card.png'), 'old')
  symlinkSync('card.png', path.join(folder, 'link.png'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a file is replaced only when the new one is complete, also through a symbolic link', async () => {
  await placeWholeFile(path.join(folder, 'link.png'), file => writeFile(file, 'new'))
  expect(readFileSync(path.join(folder, 'card.png'), 'utf8')).toBe('new')
  expect(readdirSync(folder)).toEqual(['card.png', 'link.png'])
})

test('when the disk is full, the old file stays and no temporary file is left behind', async () => {
  const write = async (file: string) => {
    writeFileSync(file, 'ha')
    throw new Error('no space')
  }
  await expect(placeWholeFile(path.join(folder, 'card.png'), write)).rejects.toThrow('no space')
  expect(readFileSync(path.join(folder, 'card.png'), 'utf8')).toBe('old')
  expect(readdirSync(folder)).toEqual(['card.png', 'link.png'])
})
