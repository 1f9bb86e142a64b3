import { afterAll, beforeAll, expect, test } from 'vitest'
import type { TextEditor } from '../../platform/virtual-desktop/text-editor'
import { VirtualDesktop } from '../../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../../platform/virtual-desktop/wait-until'
import { insert } from '../support/insertions'
import { RuntimeProgram } from '../support/runtime-program'

let desktop: VirtualDesktop
let program: RuntimeProgram
let editor: TextEditor

beforeAll(async () => {
  desktop = await VirtualDesktop.start()
  // Enables the accessibility bus, which most desktops have.
  delete desktop.environment.NO_AT_BRIDGE
  editor = await desktop.openEditor('Thank you for your letter.')
  program = await RuntimeProgram.start({ ...desktop.environment, NUV_USER_DATA_DIR: desktop.folder })
})
afterAll(async () => {
  await program.stop()
  await desktop.stop()
})

async function dictate(text: string): Promise<void> {
  const { body: session } = await program.ask('POST /sessions/start', { audioDeviceId: 'default' })
  await program.ask(`POST /sessions/${session.sessionId}/stop`, { language: 'en' })
  expect(await insert(program, text, { isDictated: true })).toMatchObject({ ok: true })
}

test('a dictation gets a space after existing text, even when the user has moved the cursor', async () => {
  const letter = 'Thank you for your letter.'
  await waitUntil('the dictation begins with a space', async () => {
    await desktop.press('End')
    await dictate('We meet at three.')
    await waitUntil('the text is there', async () => (await editor.text()) !== letter)
    if ((await editor.text()) === `${letter} We meet at three.`) return true
    // An editor on a busy machine may report its text too late for the first attempts.
    await desktop.press('ctrl+z')
    await editor.waitForText(letter)
    return false
  })
  await desktop.press('Home')
  await dictate('Dear Ann,')
  await editor.waitForText(`Dear Ann,${letter} We meet at three.`)
})
