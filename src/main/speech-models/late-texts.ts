import { setTimeout as delay } from 'node:timers/promises'
import type { SpeechLanguage } from '#shared/languages'
import { renderDictatedText } from '#shared/notes/dictated-text'
import { startBroadcast } from '../base/host'
import { mt } from '../base/language'
import { logWarning } from '../base/log'
import { showNoticeInHud } from '../base/notices'
import { isAppQuitting } from '../base/quitting'
import { runningDictation } from '../base/running-session'
import type { HistoryStore } from '../database/stores'

const BEFORE_NEXT_LOOK_MS = 1_000
const NOTICE_MS = 4_000

export interface LateTextServices {
  history: Pick<HistoryStore, 'list' | 'append'>
  /** Transcribes a recorded dictation. The text of a silent or unreadable recording is empty. */
  understand(sessionId: string, language: SpeechLanguage): Promise<string>
}

/**
 * Transcribes dictations that were recorded before the speech model of their language was available. Their
 * text is added to the history, but not inserted anywhere.
 */
export class LateTexts {
  readonly #services: LateTextServices

  constructor(services: LateTextServices) {
    this.#services = services
  }

  /** The languages in which recorded dictations are waiting for their text. */
  async languages(): Promise<SpeechLanguage[]> {
    const entries = await this.#services.history.list()
    const languages = entries.map(({ awaitedLanguage, hasAudio }) => (hasAudio && awaitedLanguage) || [])
    return [...new Set(languages.flat())]
  }

  /**
   * Transcribes the waiting dictations in the language that `modelFor` returns for the awaited one; `null` lets
   * them wait. After an error, a dictation's entry stays as it is, and the next call tries again.
   */
  async bring(modelFor: (awaited: SpeechLanguage) => SpeechLanguage | null): Promise<void> {
    let count = 0
    for (const entry of await this.#services.history.list()) {
      const { awaitedLanguage, hasAudio } = entry
      const language = hasAudio && awaitedLanguage ? modelFor(awaitedLanguage) : null
      if (!language) continue
      // Wait while the user dictates: the back end processes one dictation at a time, and theirs comes first.
      while (runningDictation()) await delay(BEFORE_NEXT_LOOK_MS)
      if (isAppQuitting()) return
      try {
        if (await this.#addText(entry.sessionId, language)) count++
      } catch (error) {
        logWarning('[nuv] transcribing a waiting dictation failed', error)
      }
    }
    if (count === 0) return
    startBroadcast()
    const message = mt('语音模型已就绪，{{count}} 次听写的文字已存入历史', { count })
    showNoticeInHud({ kind: 'success', message }, NOTICE_MS)
  }

  async #addText(sessionId: string, language: SpeechLanguage): Promise<boolean> {
    const { history, understand } = this.#services
    const text = await understand(sessionId, language)
    // Drop the text if the user has deleted the history entry meanwhile.
    const entry = (await history.list()).find(one => one.sessionId === sessionId)
    if (!entry) return false
    const { awaitedLanguage: _, ...rest } = entry
    await history.append(
      text
        ? { ...rest, state: 'done', rawText: text, finalText: renderDictatedText(text), deliveredText: text }
        : { ...rest, error: mt('识别失败，未收到转写结果') },
    )
    return text !== ''
  }
}
