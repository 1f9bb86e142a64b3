// Ends the dictation and the microphone test when the screen is locked or the computer goes to sleep.
// Otherwise people near the computer could be recorded without knowing it.
import { getDesktop } from '../../base/desktop'
import { mt } from '../../base/language'
import { NOTICE_MS, showNoticeInHud } from '../../base/notices'
import type { DictationServices } from '../collaborators'
import { interruptedDictation } from './abandoned-capture'
import { cancelSession } from './cancel-session'

export class LockedScreen {
  readonly #services: DictationServices
  /** True when a dictation was ended and saved in the history, and the user hasn't been told yet. */
  #hasKeptWords = false

  constructor(services: DictationServices) {
    this.#services = services
  }

  async endDictation(): Promise<void> {
    const { microphoneTest, history } = this.#services
    const sessionId = interruptedDictation()?.session.sessionId
    const cancelling = cancelSession(this.#services, { keepsWords: true, reason: reason() })
    await Promise.all([cancelling, microphoneTest.endMicTest()])
    if (sessionId && (await history.storedIds()).includes(sessionId)) this.#hasKeptWords = true
  }

  /** Tells the user where the words of the ended dictation are, once the screen is unlocked. */
  tellUser(): void {
    if (!this.#hasKeptWords || getDesktop().power.isScreenLocked()) return
    this.#hasKeptWords = false
    showNoticeInHud({ kind: 'info', message: reason(), wordsIn: 'history' }, NOTICE_MS.endedWhileAway)
  }
}

const reason = () => mt('你离开时听写已结束')
