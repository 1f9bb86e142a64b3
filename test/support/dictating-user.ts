import type { Page } from 'puppeteer-core'
import type { BackendOptions } from '../../platform/backend/server'
import { PASSWORD, startTestBackend, TestUser } from '../../platform/backend/testing/test-user'
import { speakInTones, TONE_SAMPLE_RATE } from '../../platform/speech/tones'
import { type ApplicationOptions, RunningApplication } from '../../platform/virtual-desktop/application'
import type { TextEditor } from '../../platform/virtual-desktop/text-editor'
import { VirtualDesktop } from '../../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../../platform/virtual-desktop/wait-until'
import type { WindowManager } from '../../platform/virtual-desktop/window-manager'

const DICTATION_KEY = 'ctrl+shift+space'
const CREDENTIALS = { email: 'ada@example.com', password: PASSWORD }

/**
 * A user who is signed in and has a text editor open beside the application.
 *
 *     await user.beginToSpeak('we meet at three')
 *     await user.finish()
 *     await user.editor.waitForText('We meet at three.')
 */
export class DictatingUser {
  readonly backend: Awaited<ReturnType<typeof startTestBackend>>
  readonly desktop: VirtualDesktop
  application: RunningApplication
  page: Page
  readonly editor: TextEditor

  private constructor({ backend, desktop, application, page, editor }: Surroundings) {
    this.backend = backend
    this.desktop = desktop
    this.application = application
    this.page = page
    this.editor = editor
  }

  /**
   * Starts the back end, a virtual desktop and the application, and signs in. With `isNewUser`, the setup is
   * shown; otherwise it counts as completed.
   */
  static async start({
    isNewUser = false,
    windowManager,
    backend: backendOptions,
    ...build
  }: UserOptions & DesktopOptions = {}): Promise<DictatingUser> {
    const [backend, desktop] = await Promise.all([
      startTestBackend(backendOptions),
      VirtualDesktop.start({ windowManager }),
    ])
    await TestUser.register(backend, CREDENTIALS.email, 'phone')
    const application = await startApplication({ backend, desktop, isNewUser, ...build })
    const page = await application.page()
    const editor = await desktop.openEditor()
    const user = new DictatingUser({ backend, desktop, application, page, editor })
    if (isNewUser) await user.signInFirst()
    else await user.signIn()
    await editor.focus()
    await user.#waitForMicrophone()
    return user
  }

  /** Kills the application, and starts it again. */
  async restartAfterCrash(): Promise<void> {
    await this.application.crash()
    await this.startAgain()
  }

  async startAgain(build: ApplicationBuild = {}): Promise<void> {
    const { backend, desktop } = this
    this.application = await startApplication({ ...build, backend, desktop })
    this.page = await this.application.page()
    await this.#waitForMicrophone()
  }

  async leave(): Promise<void> {
    await this.application.quit()
    await this.desktop.stop()
    await this.backend.close()
  }

  /** Signs in for the first time. Resolves when the setup is shown. */
  async signInFirst(): Promise<void> {
    await this.page.evaluate(request => nuv.authLogin(request), CREDENTIALS)
    await this.page.locator('[role=progressbar]').wait()
  }

  async signIn(email = CREDENTIALS.email): Promise<void> {
    await this.focusNuvra()
    await this.page.evaluate(request => nuv.authLogin(request), { ...CREDENTIALS, email })
    await this.application.mainWindowHasGrown()
  }

  async focusNuvra(): Promise<void> {
    await waitUntil('the main window has the focus', async () => {
      await this.page.bringToFront()
      return !(await this.editor.hasFocus())
    })
  }

  snapshot() {
    return this.page.evaluate(() => nuv.getSnapshot())
  }

  /** The HUD's notice of this kind, as soon as there is one. */
  notice(kind: string) {
    return waitUntil(`there is a notice: ${kind}`, async () => {
      const { hudNotice } = await this.snapshot()
      return hudNotice?.kind === kind && hudNotice
    })
  }

  /** Starts a dictation and speaks a text. Resolves when the back end has recognised all of it. */
  async beginToSpeak(text: string, key = DICTATION_KEY): Promise<void> {
    await this.desktop.press(key)
    await this.speak(text)
  }

  /** Speaks a text into a dictation that has just been started. */
  async speak(text: string): Promise<void> {
    await this.recordingHasBegun()
    await this.#sayUntilHeard(text)
  }

  async recordingHasBegun(): Promise<void> {
    const isRecording = async () => (await this.snapshot()).activeSession?.state === 'recording'
    await waitUntil('the dictation records', isRecording)
  }

  async #waitForMicrophone(): Promise<void> {
    await waitUntil('the application can record', async () => (await this.snapshot()).runtime.healthy)
  }

  /**
   * Speaks a few words at a time, and repeats them until they are recognised. On a very busy machine the
   * sound stutters, and the recogniser leaves out what it couldn't hear well: a few words are recognised
   * together or not at all.
   */
  async #sayUntilHeard(text: string): Promise<void> {
    let said = ''
    for (const words of text.match(/.{1,20}(\s|$)|\S+\s?/gs) ?? []) {
      said += words
      const sound = { samples: speakInTones(words), sampleRate: TONE_SAMPLE_RATE }
      const isShown = async () => (await this.snapshot()).partialText?.includes(said.trim())
      await waitUntil('the words are shown', async () => {
        await this.desktop.sound.speak(sound)
        return waitUntil('the words are recognised', isShown, { timeout: 4_000 })
      })
    }
  }

  /** Ends the dictation. The key decides what happens to the text. */
  async finish(lastKey = DICTATION_KEY): Promise<void> {
    await this.desktop.press(lastKey)
    await this.dictationIsOver()
  }

  async dictationIsOver(): Promise<void> {
    await waitUntil('the dictation is over', async () => !(await this.snapshot()).activeSession)
  }
}

type DesktopOptions = { windowManager?: WindowManager }
type ApplicationBuild = Pick<ApplicationOptions, 'isNewUser' | 'isDevelopment' | 'environment'>
type UserOptions = ApplicationBuild & { backend?: Partial<BackendOptions> }

function startApplication({
  backend,
  desktop,
  environment,
  ...build
}: Pick<DictatingUser, 'backend' | 'desktop'> & ApplicationBuild) {
  const backEnd = { NUV_BACKEND_PORT: String(backend.port) }
  return RunningApplication.start(desktop, { ...build, environment: { ...environment, ...backEnd } })
}

type Surroundings = Pick<DictatingUser, 'backend' | 'desktop' | 'application' | 'page' | 'editor'>
