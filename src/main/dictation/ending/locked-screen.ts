// Nobody is listened to behind a locked screen: whoever speaks there may not even know of Nuvra.
import { getDesktop } from '../../base/desktop'
import { mt } from '../../base/language'
import { NOTICE_MS, showNoticeInHud } from '../../base/notices'
import type { DictationServices } from '../collaborators'
import { interruptedDictation } from './abandoned-capture'
import { cancelSession } from './cancel-session'

export class LockedScreen {
  readonly #services: DictationServices
  /** Something that its user doesn't know yet has come into the history. */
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

  /** Once the screen can be seen again. */
  tellUser(): void {
    if (!this.#hasKeptWords || getDesktop().power.isScreenLocked()) return
    this.#hasKeptWords = false
    showNoticeInHud({ kind: 'info', message: reason(), wordsIn: 'history' }, NOTICE_MS.endedWhileAway)
  }
}

const reason = () => mt('你离开时听写已结束')
