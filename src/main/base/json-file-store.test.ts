import { mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { type FileOperations, JsonFileStore } from './json-file-store'

const personSchema = z.object({ name: z.string(), age: z.number().default(0) })
const peopleSchema = z.array(personSchema)

let folder: string
let file: string

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'json-file-store-'))
  file = path.join(folder, 'data', 'people.json')
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(async () => {
  vi.restoreAllMocks()
  await rm(folder, { recursive: true })
})

function personStore(files?: Partial<FileOperations>) {
  return new JsonFileStore(file, personSchema, { name: 'nobody', age: 0 }, { files })
}

function peopleStore(files?: Partial<FileOperations>) {
  return new JsonFileStore(file, peopleSchema, [], { itemSchema: personSchema, files })
}

async function storeText(text: string) {
  await personStore().write({ name: 'made the folder', age: 1 })
  await writeFile(file, text)
}

/**
 * Returns the files in the folder with their contents. The time in the names of ".broken" copies is left out.
 */
async function filesOnDisk(): Promise<Record<string, string>> {
  const names = await readdir(path.dirname(file)).catch(() => [])
  const stamp = /\.broken-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z$/
  const contents = names.map(async name => [
    name.replace(stamp, '.broken'),
    await readFile(path.join(path.dirname(file), name), 'utf8'),
  ])
  return Object.fromEntries(await Promise.all(contents))
}

function refuse(code: string) {
  return vi.fn(() => Promise.reject(Object.assign(new Error(code), { code })))
}

const nobody = '{\n  "name": "nobody",\n  "age": 0\n}'
const ann = '{\n  "name": "Ann",\n  "age": 0\n}'

describe('reading', () => {
  test('a missing file is created with the defaults, unless repair is off', async () => {
    expect(await personStore().read({ repair: false })).toEqual({ name: 'nobody', age: 0 })
    expect(await filesOnDisk()).toEqual({})
    expect(await personStore().read()).toEqual({ name: 'nobody', age: 0 })
    expect(await filesOnDisk()).toEqual({ 'people.json': nobody })
  })

  test.each([
    ['{"name":"Ann"}', { name: 'Ann', age: 0 }, { 'people.json': ann }],
    ['{"age":0,"name":"Ann"}', { name: 'Ann', age: 0 }, { 'people.json': ann }],
    ['{', { name: 'nobody', age: 0 }, { 'people.json': nobody, 'people.json.broken': '{' }],
    ['{"name":3}', { name: 'nobody', age: 0 }, { 'people.json': nobody, 'people.json.broken': '{"name":3}' }],
  ])('reading a file that contains %s repairs it, unless repair is off', async (text, content, repaired) => {
    await storeText(text)
    expect(await personStore().read({ repair: false })).toEqual(content)
    expect(await filesOnDisk()).toEqual({ 'people.json': text })
    expect(await personStore().read()).toEqual(content)
    expect(await filesOnDisk()).toEqual(repaired)
  })

  test('a damaged list keeps its valid items, and a copy of the damaged file is kept', async () => {
    const text = '[{"name":"Ann"},{"name":3},{"name":"Bo","age":2}]'
    await storeText(text)
    const people = [
      { name: 'Ann', age: 0 },
      { name: 'Bo', age: 2 },
    ]
    expect(await peopleStore().read()).toEqual(people)
    expect(await filesOnDisk()).toEqual({
      'people.json': JSON.stringify(people, null, 2),
      'people.json.broken': text,
    })
    expect(console.warn).toHaveBeenCalledWith(`[nuv] ${file}: salvaged 2/3 entries (1 corrupt)`)
  })

  test('a damaged list without any valid item is emptied, and a copy of the damaged file is kept', async () => {
    await storeText('[1]')
    expect(await peopleStore().read()).toEqual([])
    expect(await filesOnDisk()).toEqual({ 'people.json': '[]', 'people.json.broken': '[1]' })
  })

  test('valid content is returned even when its normalised form can’t be written back', async () => {
    await storeText('{"name":"Ann"}')
    expect(await personStore({ writeFile: refuse('ENOSPC') }).read()).toEqual({ name: 'Ann', age: 0 })
    expect(await filesOnDisk()).toEqual({ 'people.json': '{"name":"Ann"}' })
  })

  test('a damaged file isn’t overwritten before a copy of it exists', async () => {
    const text = '[{"name":"Ann"},1]'
    await storeText(text)
    const store = peopleStore({ copyFile: refuse('ENOSPC') })
    expect(await store.read()).toEqual([{ name: 'Ann', age: 0 }])
    await expect(store.write([])).rejects.toThrow('ENOSPC')
    expect(await filesOnDisk()).toEqual({ 'people.json': text })
  })

  test('reading a file that can’t be read fails, instead of returning the defaults', async () => {
    await expect(personStore({ readFile: refuse('EACCES') }).read()).rejects.toThrow('EACCES')
  })
})

describe('writing', () => {
  test.each([
    ['EBUSY', 5, 'written', [15, 30, 60, 120, 240]],
    ['EPERM', 6, 'EPERM', [15, 30, 60, 120, 240]],
    ['ENOENT', 1, 'ENOENT', []],
  ])('a write whose rename fails with %s %i times: %s', async (code, refusals, outcome, waits) => {
    const sleep = vi.fn(() => Promise.resolve())
    let attempts = 0
    const stubbornRename: FileOperations['rename'] = (from, to) => {
      attempts += 1
      return attempts <= refusals ? refuse(code)() : rename(from, to)
    }
    const written = personStore({
      rename: stubbornRename,
      sleep: sleep as unknown as FileOperations['sleep'],
    })
      .write({ name: 'Ann', age: 0 })
      .then(
        () => 'written',
        error => error.code,
      )
    expect(await written).toBe(outcome)
    expect(sleep.mock.calls.flat()).toEqual(waits)
    expect(await filesOnDisk()).toEqual(outcome === 'written' ? { 'people.json': ann } : {})
  })

  test('reads and writes run in the order of their calls, also after one has failed', async () => {
    const store = personStore()
    const before = store.read()
    const refused = store.write({ name: 3 } as never)
    const written = store.write({ name: 'Ann', age: 0 })
    const after = store.read()
    await expect(refused).rejects.toThrow(z.core.$ZodError)
    expect([await before, await written, await after].map(person => person.name)).toEqual([
      'nobody',
      'Ann',
      'Ann',
    ])
  })

  test('a flush also waits for writes that begin while it is waiting', async () => {
    const store = personStore()
    await store.flush()
    const first = store.write({ name: 'first', age: 0 })
    let second: Promise<unknown> | undefined
    void first.then(() => {
      second = store.write({ name: 'second', age: 0 })
    })
    await store.flush()
    expect(second).toBeDefined()
    expect(await readFile(file, 'utf8')).toContain('second')
  })
})
