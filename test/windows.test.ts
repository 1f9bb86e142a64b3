import { copyFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { AppWindow } from '../platform/desktop/contract'
import type { TextEditor } from '../platform/virtual-desktop/text-editor'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { createMainWindow } from '../src/main/app/windows/main-window'
import { installDesktop } from '../src/main/base/desktop'
import { markAppQuitting } from '../src/main/base/quitting'
import { mainState } from '../src/main/base/state'
import { sampleSession, sampleSnapshot } from '../src/main/base/testing/sample-snapshot'
import { createHudWindow, hideHud, showHud } from '../src/main/hud/hud-window'
import { TestShell } from './support/test-shell'

let screen: VirtualDesktop
let shell: TestShell
let editor: TextEditor

beforeAll(async () => {
  vi.spyOn(console, 'info').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  screen = await VirtualDesktop.start()
  editor = await screen.openEditor()
  shell = await TestShell.start({ display: screen.environment.DISPLAY })
  await writeFile(
    path.join(shell.folder, 'renderer/index.html'),
    // The page contains a word, since a window waits ten seconds for a page that shows nothing.
    '<body><p style="background: red; height: 44px">Page',
  )
  await copyFile(path.join(shell.folder, 'bridge/test.js'), path.join(shell.folder, 'bridge/page-bridge.js'))
  installDesktop(shell.desktop)
  mainState.bootstrapComplete = true
  // The editor fills the screen, so that the HUD can only be seen above it.
  await screen.run('xdotool', 'windowmove', String(editor.windowId), '0', '0')
  await screen.run('xdotool', 'windowsize', String(editor.windowId), '1280', '780')
  await createHudWindow('light')
})
afterAll(async () => {
  hideHud()
  // Says that the application is quitting: otherwise the HUD's window refuses to close.
  markAppQuitting('end of test')
  await shell?.stop()
  await screen.stop()
})

async function isHudSeen(): Promise<boolean> {
  return (await screen.colorAt(640, 705)) === '#FF0000'
}

/** Crashes the process of the page. */
async function crash(window: AppWindow): Promise<AppWindow> {
  const gone = new Promise(resolve => window.page.onGone(resolve))
  await window.loadUrl('chrome://crash').catch(() => {})
  await gone
  return window
}

test('the HUD appears above the editor, which keeps the keyboard focus', async () => {
  mainState.activeSession = sampleSession()
  mainState.lastBroadcastedSnapshot = sampleSnapshot({ activeSession: mainState.activeSession })
  const typing = editor.type('still typing here')
  showHud()
  await waitUntil('the HUD is seen', isHudSeen)
  await typing
  expect(await editor.hasFocus()).toBe(true)
  await editor.waitForText('still typing here')
})

test('a crashed HUD page is restored three times, and again after a minute with the next dictation', async () => {
  for (let round = 0; round < 3; round++) {
    const killed = await crash(mainState.hudWindow!)
    await waitUntil('another HUD is there', () => mainState.hudWindow !== killed && mainState.hudVisible)
    await waitUntil('the HUD is seen', isHudSeen)
  }
  const last = await crash(mainState.hudWindow!)
  showHud()
  expect(mainState.hudWindow).toBe(last)

  const now = Date.now()
  vi.spyOn(Date, 'now').mockReturnValue(now + 60_000)
  showHud()
  await waitUntil('another HUD is there', () => mainState.hudWindow !== last && mainState.hudVisible)
  await waitUntil('the HUD is seen', isHudSeen)
  vi.mocked(Date.now).mockRestore()
  expect(await editor.hasFocus()).toBe(true)
})

test('the page of the main window is loaded again when its process has crashed', async () => {
  await createMainWindow('light', 'unknown')
  const window = mainState.mainWindow!
  await waitUntil('the main window is shown', () => window.isVisible())
  const loaded = new Promise<void>(resolve => window.page.onLoadFinished(resolve))
  await crash(window)
  await loaded
  expect([window.page.isCrashed(), window.page.url()]).toEqual([false, expect.stringContaining('index.html')])
  window.destroy()
})
