// Demonstrates a whole dictation, from the key to the text in an editor, on a virtual desktop.
import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { Page } from 'puppeteer-core'
import { startBackend } from '../platform/backend/server'
import { SpeechModels } from '../platform/backend/speech/models/speech-models'
import { Recognisers } from '../platform/backend/speech/recognisers'
import { RunningApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'

const DICTATION_KEY = 'Ctrl+Shift+Space'
const EMAIL = 'newcomer@example.com'
/** Longest time until the text is there. Recognition can take longer than the speech itself. */
const LONGEST_WAIT = { timeout: 120_000 }

interface Recording {
  file: string
  seconds: number
}

/** Speaks the recording to Nuvra. Rejects when no text arrives in the editor. */
export async function demonstrate(recording: Recording, screenshot: string): Promise<void> {
  const tell = storyteller()
  tell('Starting a virtual desktop with a text editor')
  const speechModels = new SpeechModels()
  const recogniser = path.resolve(import.meta.dirname, '../dist/backend/recogniser.js')
  const recognisers = new Recognisers(recogniser, speechModels)
  const [backend, desktop] = await Promise.all([
    startBackend({ port: 0, recognisers, speechModels }),
    VirtualDesktop.start(),
  ])
  try {
    const environment = { NUV_BACKEND_PORT: String(backend.port) }
    const application = await RunningApplication.start(desktop, { environment })
    const page = await application.page()
    const snapshot = () => page.evaluate(() => nuv.getSnapshot())
    tell('Nuvra is open')

    await signUp(page)
    await application.mainWindowHasGrown()
    tell(`Signed up as ${EMAIL}`)

    const editor = await desktop.openEditor()
    await waitUntil('Nuvra can record', async () => (await snapshot()).runtime.healthy)
    await desktop.press(DICTATION_KEY.toLowerCase())
    await waitUntil('Nuvra listens', async () => (await snapshot()).activeSession?.state === 'recording')
    tell(`Pressed ${DICTATION_KEY} in the editor: Nuvra listens`)

    tell(`Speaking ${path.basename(recording.file)} (${recording.seconds.toFixed(1)} s)`)
    await desktop.sound.speak(recording.file)

    await desktop.press(DICTATION_KEY.toLowerCase())
    tell(`Pressed ${DICTATION_KEY} again`)
    await waitUntil('the dictation is over', async () => !(await snapshot()).activeSession, LONGEST_WAIT)
    const text = await editor.text()
    await writeFile(screenshot, await desktop.screenshot())
    if (!text) {
      const { hudNotice } = await snapshot()
      throw new Error(`No text arrived. ${hudNotice?.message ?? 'Nuvra heard no words.'}`)
    }
    tell('The text is in the editor')
    await application.quit()
    console.log(`Inserted: ${text}\nScreenshot: ${screenshot}`)
  } finally {
    await desktop.stop()
    await backend.close()
  }
}

/** Prints each step with the seconds since the first. */
function storyteller(): (step: string) => void {
  const start = performance.now()
  return step => {
    const seconds = ((performance.now() - start) / 1000).toFixed(1)
    console.log(`${seconds.padStart(5)} s  ${step}`)
  }
}

/** Creates an account in the main window, as a new user does. */
async function signUp(page: Page): Promise<void> {
  await page.locator('::-p-aria(Create account[role="tab"])').click()
  await page.locator('input[type="email"]').fill(EMAIL)
  await page.locator('input[type="password"]').fill('a password of my own')
  await page.locator('input[type="checkbox"]').click()
  await page.locator('::-p-aria(Create account[role="button"])').click()
}
