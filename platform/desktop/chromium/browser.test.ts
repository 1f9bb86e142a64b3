import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { Browser } from './browser'

/** A fake browser that answers once there is a file "go" beside it. */
const PROGRAM = `#!/bin/sh
until [ -e "$(dirname "$0")/go" ]; do sleep 0.05; done
printf '{"id":1,"result":{}}\\0' >&4
sleep 100`

test('a browser may take 50 seconds to start, but the start fails when the browser never answers or opens no page', async () => {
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

test('when the browser exits at once, the error holds its last output without the usual noise', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'browser-'))
  const said = `[1:2:0101/1.2:ERROR:dbus/bus.cc:405] Failed to connect to the bus
[1:1:0101/1.2:FATAL:content/browser/zygote_host/zygote_host_impl_linux.cc:128] No usable sandbox!
#0 0x55d0 <unknown>`
  await writeFile(path.join(folder, 'chromium'), `#!/bin/sh\necho '${said}' >&2\nexit 133`, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  const browser = Browser.launch({ name: 'Test', profileFolder: folder, display: null, scale: 1 })
  await expect(browser.whenStarted()).rejects.toMatchObject({
    code: 'BROWSER_ENDED',
    message: 'No usable sandbox!',
  })
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})
