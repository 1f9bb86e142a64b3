import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { PNG } from 'pngjs'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import type { RequestAnswer, RequestArguments, RequestKey } from '#shared/ipc/contract'
import { startTestBackend, TestUser } from '../../../platform/backend/testing/test-user'
import { images } from '../../../platform/desktop/system/images'
import { TestInstallation } from '../account/testing/test-installation'
import { type DemoWorkspace, setDemoWorkspace } from '../base/demo-state'
import { statisticsFeature } from '.'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let here: TestInstallation

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  here = await TestInstallation.create(backend)
})
afterEach(async () => {
  vi.restoreAllMocks()
  await here.remove()
})

async function ask<Key extends RequestKey>(
  key: Key,
  ...args: RequestArguments<Key>
): Promise<RequestAnswer<Key>> {
  const { requests } = statisticsFeature(here.account, { ...here.desktop, images })
  const handler = requests?.[key] as unknown as (...args: unknown[]) => never
  return handler(null, ...args)
}

describe('the statistics', () => {
  test('are those of the user in the given time zone, even if the access token has expired', async () => {
    const ada = await TestUser.register(backend, 'ada@example.com')
    await backend.set({ accessTokenSeconds: 0 })
    await ada.refresh()
    await here.signIn(ada)
    await backend.set({ accessTokenSeconds: 3600 })
    expect(await ask('getDictationStats', { tz: 'Europe/Paris', days: 7 })).toMatchObject({
      ok: true,
      stats: { timezone: 'Europe/Paris', totalWords: 0, baselineTypingWpm: 40, daily: { length: 7 } },
    })
  })

  test.each([
    [{ days: 0 }, 'validation_error:stats_query'],
    [{ tz: '   ' }, 'validation_error:stats_query'],
    [{}, 'unauthenticated'],
  ])('requested with %j while signed out fail with %s', async (query, code) => {
    expect(await ask('getDictationStats', query)).toMatchObject({ ok: false, code })
  })

  test('are reported as a failure if the response makes no sense', async () => {
    await here.signIn(await TestUser.register(backend, 'bob@example.com'))
    vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json({ total_words: -1 }))
    expect(await ask('getDictationStats')).toMatchObject({ ok: false, code: 'network_error' })
  })

  test('come from the demo data in demo mode', async () => {
    setDemoWorkspace({ statistics: ({ days }) => ({ totalWords: days }) } as DemoWorkspace)
    expect(await ask('getDictationStats', { days: 5 })).toMatchObject({ ok: true, stats: { totalWords: 5 } })
  })
})

describe('the picture of the statistics', () => {
  const png = PNG.sync.write(new PNG({ width: 3, height: 2 }))
  const card = `data:image/png;base64,${png.toString('base64')}`

  test('is copied to the clipboard, and saved to the file that the user has chosen', async () => {
    expect(await ask('copyStatsImage', card)).toEqual({ ok: true })
    expect(Buffer.from((await here.desktop.clipboard.readPng())!)).toEqual(png)

    here.desktop.answers.save = path.join(here.folder, 'year.png')
    expect(await ask('saveStatsImage', { dataUrl: card, defaultName: 'year.png' })).toEqual({ ok: true })
    expect(await readFile(here.desktop.answers.save)).toEqual(png)
  })

  test.each([
    ['year.png', 'year.png'],
    ['../year.png', /^Nuvra-Stats-\d{4}-\d\d-\d\d\.png$/],
    ['my year.png', /^Nuvra-Stats-/],
  ])('with the name %j is proposed on the desktop as %s', async (defaultName, offered) => {
    const save = vi.spyOn(here.desktop.dialogs, 'save')
    expect(await ask('saveStatsImage', { dataUrl: card, defaultName })).toEqual({ ok: false, canceled: true })
    const [options] = save.mock.calls[0] as unknown as [{ defaultPath: string }]
    const { dir, base } = path.parse(options.defaultPath)
    expect(dir).toBe(here.desktop.app.folder('desktop'))
    expect(base).toMatch(offered)
  })

  test.each([
    ['a picture of another kind', card.replace('png', 'jpeg')],
    ['half a picture', card.slice(0, 60)],
    ['a picture beyond all measure', `${card}${'A'.repeat(8 * 1024 * 1024)}`],
  ])('is refused when it is %s', async (_, dataUrl) => {
    here.desktop.answers.save = path.join(here.folder, 'year.png')
    expect(await ask('copyStatsImage', dataUrl)).toEqual({ ok: false })
    expect(await ask('saveStatsImage', { dataUrl, defaultName: 'year.png' })).toEqual({ ok: false })
  })
})
