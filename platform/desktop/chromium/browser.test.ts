import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { Browser } from './browser'

/** Answers once there is a file "go" beside it. */
const PROGRAM = `#!/bin/sh
until [ -e "$(dirname "$0")/go" ]; do sleep 0.05; done
printf '{"id":1,"result":{}}\\0' >&4
sleep 100`

test('a browser that takes its time to start is waited for, one that never answers or opens no page is given up', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'browser-'))
  await writeFile(path.join(folder, 'chromium'), PROGRAM, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const launch = () => Browser.launch({ name: 'Test', profileFolder: folder, display: null, scale: 1 })

  const silent = launch()
  const givenUp = expect(silent.whenStarted()).rejects.toMatchObject({ code: 'BROWSER_SILENT' })
  vi.advanceTimersByTime(60_000)
  await givenUp

  const slow = launch()
  const started = slow.whenStarted()
  vi.advanceTimersByTime(50_000)
  await writeFile(path.join(folder, 'go'), '')
  await started
  const withoutPage = expect(slow.firstPage(new Promise(() => {}))).rejects.toMatchObject({
    code: 'BROWSER_SILENT',
  })
  vi.advanceTimersByTime(30_000)
  await withoutPage

  vi.useRealTimers()
  vi.unstubAllEnvs()
  for (const browser of [silent, slow]) browser.kill()
  await Promise.all([silent.exited, slow.exited])
  await rm(folder, { recursive: true })
})
