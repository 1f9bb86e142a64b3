import { chmod, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { DictatingUser } from './support/dictating-user'

const SEARCH_KEY = 'Right'

let user: DictatingUser
let folder: string
beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'search-'))
  // Stands for the user's own browser.
  const opener = path.join(folder, 'xdg-open')
  await writeFile(opener, `#!/bin/sh\necho "$1" >> '${folder}/opened'\n`)
  await chmod(opener, 0o755)
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  user = await DictatingUser.start()
})
afterAll(async () => {
  await user.leave()
  await rm(folder, { recursive: true })
})
beforeEach(() => writeFile(path.join(folder, 'opened'), ''))

const opened = async () => (await readFile(path.join(folder, 'opened'), 'utf8')).trim().split('\n')
const notice = async () => (await user.snapshot()).hudNotice?.message

async function search(question: string): Promise<void> {
  await user.editor.focus()
  await user.beginToSpeak(question)
  await user.finish(SEARCH_KEY)
}

test('a spoken question is put to three search engines in the own browser, and nothing else is left of it', async () => {
  await search('please search for the weather in Paris')
  await expect.poll(notice).toBe('Opened 3 sources in your browser')
  expect(await opened()).toEqual([
    'https://www.google.com/search?q=the%20weather%20in%20Paris',
    'https://www.baidu.com/s?wd=the%20weather%20in%20Paris',
    'https://www.sogou.com/web?query=the%20weather%20in%20Paris',
  ])
  expect((await user.snapshot()).history).toEqual([])
  expect(await user.editor.text()).toBe('')
  const recordings = path.join(user.application.userData, 'recordings')
  await expect.poll(() => readdir(recordings)).toEqual([])
})

test('a back end that takes its time does not hold up the search', async () => {
  await user.backend.fail({ path: '/v1/dealer', delayMs: 30_000 })
  await search('why is the sky blue')
  await expect.poll(opened, { timeout: 6_000 }).toHaveLength(3)
  expect((await opened())[0]).toContain('Why%20is%20the%20sky%20blue')
})
