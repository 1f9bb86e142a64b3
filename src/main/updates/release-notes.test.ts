import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { startTestBackend } from '../../../platform/backend/testing/test-user'
import { fetchReleaseNote, fetchReleaseNoteIndex } from './release-notes'

let backend: Awaited<ReturnType<typeof startTestBackend>>
beforeAll(async () => {
  backend = await startTestBackend()
  vi.stubEnv('NUV_BACKEND_PORT', String(backend.port))
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await backend.close()
})
afterEach(() => void vi.restoreAllMocks())

test('release notes come from the web site, and are null when it has none or is too slow', async () => {
  const [newest] = (await fetchReleaseNoteIndex())!
  expect(newest).toEqual({
    version: '1.0.0',
    title: expect.any(String),
    titleEn: 'The first version',
    date: expect.any(String),
    coverUrl: null,
  })
  expect(await fetchReleaseNote('1.0.0')).toEqual({
    ...newest,
    body: expect.any(String),
    bodyEn: expect.any(String),
  })
  expect(await fetchReleaseNote('9.9.9')).toBeNull()
  await backend.fail({ path: '/nuv-releases', delayMs: 60_000 })
  expect(await fetchReleaseNote('1.0.0', 50)).toBeNull()
})

test.each([
  ['/covers/new.png', () => `${backend.url}/covers/new.png`],
  ['https://pictures.example/new.png', () => 'https://pictures.example/new.png'],
])('the address of the cover %s becomes absolute', async (cover, address) => {
  const note = { version: '1.2.3', title: '', title_en: '', date: '', cover, body: '', body_en: '' }
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(Response.json(note))
  expect((await fetchReleaseNote('1.2.3'))?.coverUrl).toBe(address())
})

test.each(['v1.2.3', '1.2', '1.2.3/../index'])('no request is sent for the version "%s"', async version => {
  const request = vi.spyOn(globalThis, 'fetch')
  expect(await fetchReleaseNote(version)).toBeNull()
  expect(request).not.toHaveBeenCalled()
})
