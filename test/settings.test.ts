import { existsSync, rmSync } from 'node:fs'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start()
})
afterAll(() => user.leave())

const loginItem = () => path.join(user.desktop.folder, 'config/autostart/nuvra.desktop')
const see = (text: string) => user.page.locator(`::-p-text(${text})`).wait()
const click = (name: string) => user.page.locator(`::-p-aria(${name})`).click()

async function openSettings(): Promise<void> {
  await waitUntil('the main window has the focus, and shows the settings', async () => {
    await user.page.bringToFront()
    await user.desktop.press('ctrl+comma')
    return user.page.$('[role=tab]')
  })
}

/** Records a key for a hotkey in the settings. Resolves when the recording is over. */
async function record(hotkey: string, key: string): Promise<void> {
  await user.page.locator(`[role=button][aria-label^="${hotkey}:"]`).click()
  await user.page.locator('[role=button][aria-pressed=true]').wait()
  await user.desktop.press(key)
  await user.page.waitForFunction(() => document.activeElement === document.body)
}

test('theme, language and hotkeys are saved, and a key that another hotkey uses is refused with the reason', async () => {
  await openSettings()
  await user.desktop.press('Up')
  await see('Version details, links, and support.')
  await user.desktop.press('Down')
  await record('Voice input 2', 'F8')
  await see('F8')
  await record('Quick notes', 'F8')
  await see('The shortcut for quick notes must be a modifier key alone')
  await record('Save as note', 'F8')
  await see('The shortcut of an action cannot be that of voice input')

  await click('Appearance')
  await click('Dark')
  await click('General')
  // The messages about refused keys still cover the next control, so wait until they are gone.
  await user.page.waitForFunction(() => !document.querySelector('.toasts')?.textContent)
  expect(existsSync(loginItem())).toBe(false)
  await click('Launch at login')
  await expect.poll(() => existsSync(loginItem())).toBe(true)
  await click('Interface language')
  await click('Chinese')
  await see('全局快捷键')

  await user.application.quit()
  // Deletes the login item outside the application, as users can do in the settings of their desktop.
  rmSync(loginItem())
  await user.startAgain()
  await openSettings()
  await see('全局快捷键')
  const { settings } = await user.snapshot()
  expect(settings).toMatchObject({
    theme: 'dark',
    uiLanguage: 'zh',
    hotkeySecondary: 'F8',
    capsuleHotkey: 'RightShift',
    noteActionHotkey: 'Left',
    launchAtLogin: false,
  })
})

test('the animated pictures of keys pause while another window has the focus', async () => {
  await user.page.locator('.sci:not(.sci--paused)').wait()
  await user.editor.focus()
  await user.page.locator('.sci--paused').wait()
  await openSettings()
})

test('by keyboard alone, hotkeys can be cleared and licences read, and screen readers describe each button', async () => {
  const { page, desktop } = user
  await page.focus('[aria-label^="存为笔记:"]')
  await desktop.press('Delete')
  await see('未配置')
  expect((await user.snapshot()).settings.noteActionHotkey).toBe('')

  await page.locator('#settings-tab-about').click()
  const licences = (await page.waitForSelector('.about-link:nth-child(3) button'))!
  expect(await page.accessibility.snapshot({ root: licences })).toMatchObject({
    name: '查看',
    description: expect.stringContaining('开源软件声明'),
  })
  await licences.press('Enter')
  await page.waitForSelector('[role=dialog] pre')
  await desktop.press('Next')
  await page.waitForFunction(() => document.activeElement!.scrollTop > 0)
  await desktop.press('Escape')
  await page.waitForSelector('[role=dialog]', { hidden: true })
  await page.locator('#settings-tab-general').click()
})

test('a key that was just recorded starts a dictation at once, even with the window closed', async () => {
  const { desktop, editor } = user
  await record('语音输入', 'F9')
  await desktop.press('alt+F4')
  await editor.focus()
  await user.beginToSpeak('we meet at three', 'F9')
  await user.finish('F9')
  await editor.waitForText('We meet at three.')
})
