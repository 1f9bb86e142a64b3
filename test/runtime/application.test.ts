import { existsSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readRuntimePidFile, runtimePidFilePath } from '../../src/main/runtime/pid-file'
import { RunningApplication } from '../support/application'
import { VirtualDesktop } from '../support/virtual-desktop'
import { waitUntil } from '../support/wait-until'

let desktop: VirtualDesktop
beforeAll(async () => {
  desktop = await VirtualDesktop.start()
})
afterAll(() => desktop.stop())

test('pages see the microphones, a crashed runtime program comes back, and a quit takes it along', async () => {
  const application = await RunningApplication.start(desktop)
  const page = await application.page()
  const readPid = () => readRuntimePidFile(runtimePidFilePath(application.userData))?.pid
  const seesMicrophones = () =>
    waitUntil('the page has heard of the microphones', async () => {
      const { runtime, devices } = await page.evaluate(() => nuv.getSnapshot())
      return runtime.healthy && devices.length > 0
    })
  await seesMicrophones()

  const crashed = readPid()
  process.kill(crashed!, 'SIGKILL')
  const restarted = await waitUntil('another program runs', () => {
    const pid = readPid()
    return pid !== crashed && pid
  })
  await seesMicrophones()

  await application.quit()
  expect([readPid(), existsSync(`/proc/${restarted}`)]).toEqual([undefined, false])
})
