import path from 'node:path'
import { PASSWORD, startTestBackend, TestUser } from '../platform/backend/testing/test-user'
import { RunningApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { LocalDatabase } from '../src/main/database/connection'
import { FILLED, fillAccount, NOTES } from './filled-account'
import { type Measurement, median } from './measurement'
import { ScreenWatcher } from './screen-watcher'
import { isReadable } from './start'

const ROUNDS = 15
const LIMIT = 150
const KEY = 'CommandOrControl+Shift+K'
const CREDENTIALS = { email: 'ada@example.com', password: PASSWORD }

/** An area at the right edge of the screen where the capsule, the quick notes window, shows notes. */
const PANEL = { x: 970, y: 200, width: 200, height: 300 }

/**
 * Measures the time from the release of the capsule's key until its notes are on the screen. An empty text
 * editor fills the screen behind it, so that text in `PANEL` can only be a note.
 */
export async function measureCapsule(): Promise<Measurement[]> {
  const [backend, desktop] = await Promise.all([startTestBackend(), VirtualDesktop.start()])
  const userData = path.join(desktop.folder, 'full')
  const database = new LocalDatabase(path.join(userData, 'nuv.db'), { ...console, info() {} })
  fillAccount(database.openDatabase())
  database.closeDatabase()
  try {
    await TestUser.register(backend, CREDENTIALS.email, 'phone')
    const environment = { NUV_BACKEND_PORT: String(backend.port) }
    const application = await RunningApplication.start(desktop, { userData, environment })
    const page = await application.page()
    await page.evaluate(
      async (credentials, capsuleHotkey) => {
        await nuv.authLogin(credentials)
        const { settings } = await nuv.getSnapshot()
        await nuv.saveSettings({ ...settings, capsuleHotkey }, settings)
      },
      CREDENTIALS,
      KEY,
    )
    const capsule = await application.page('capsule')
    const knowsAll = () =>
      capsule.evaluate(async count => (await nuv.getCapsuleSnapshot()).notes.length === count, NOTES)
    await waitUntil('the capsule knows all notes', knowsAll, { every: 500, timeout: 300_000 })
    const editor = await desktop.openEditor()
    await desktop.run('xdotool', 'windowmove', String(editor.windowId), '0', '0')
    await desktop.run('xdotool', 'windowsize', String(editor.windowId), '100%', '100%')
    const watcher = await ScreenWatcher.open(desktop)
    const times = []
    for (let round = 0; round < ROUNDS; round++) {
      await watcher.settled(PANEL)
      const pressed = watcher.press(KEY)
      times.push((await watcher.when('there are notes', PANEL, isReadable)) - pressed)
      await watcher.settled(PANEL)
      watcher.press(KEY)
      await watcher.when('they are gone', PANEL, pixels => !isReadable(pixels))
    }
    watcher.close()
    await application.quit()
    const value = median(times)
    const name = `key released to the capsule’s notes on screen, ${FILLED}`
    return [{ name, value, unit: 'ms', aim: `under ${LIMIT}`, met: value < LIMIT }]
  } finally {
    await desktop.stop()
    await backend.close()
  }
}
