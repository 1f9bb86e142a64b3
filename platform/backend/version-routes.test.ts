import { afterAll, beforeAll, expect, test } from 'vitest'
import { call, startTestBackend } from './testing/test-user'

let backend: Awaited<ReturnType<typeof startTestBackend>>
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

test('a version is current, outdated or no longer supported', async () => {
  const check = async (version: string) =>
    (await call(backend, 'GET', `/v1/version/check?platform=macos&current_version=${version}`)).body

  const release = {
    latest_version: '1.10.0',
    min_supported_version: '1.3.0',
    force_upgrade: false,
    download_url: 'http://127.0.0.1/new',
    release_notes: 'Better.',
  }
  await backend.set({ release })
  expect(await check('1.10.0')).toMatchObject({ update_available: false, update_required: false })
  expect(await check('1.9.9')).toMatchObject({
    update_available: true,
    update_required: false,
    release_notes: 'Better.',
  })
  expect(await check('1.2.9')).toMatchObject({ update_available: true, update_required: true })
  const { platforms } = (await call(backend, 'GET', '/releases/version-meta.json')).body
  expect(platforms.windows).toEqual(release)
})

test('web pages are shown in the language of the reader', async () => {
  const read = async (path: string, language: string) =>
    (await call(backend, 'GET', path, undefined, { 'accept-language': language })).body
  expect(await read('/terms', 'zh-CN,zh;q=0.9')).toContain('<h1>服务条款</h1>')
  expect(await read('/privacy', 'en-US')).toContain('<h1>Privacy policy</h1>')
  expect(await read('/privacy?lang=zh', 'en-US')).toContain('<h1>隐私政策</h1>')
  expect(await read('/nuv/changelog/1.0.0', 'en')).toContain('<h1>The first version</h1>')
  const [newest] = (await call(backend, 'GET', '/nuv-releases/index.json')).body
  expect((await call(backend, 'GET', `/nuv-releases/${newest.version}.json`)).body).toMatchObject(newest)
})
