// Decides what the HUD says and whether it needs its wide form. Shared by the HUD's page, which draws it, and
// the main process, which sizes its window.

import type { DictationSession, HudNotice, SessionState } from '../dictation/records'
import type { Translate } from '../i18n/translate'
import type { AppSnapshot } from '../snapshot/records'
import { hudTextNeedsWide } from './layout'

/** The members of a snapshot that decide the HUD's status. */
export type HudStatusSource = Pick<
  AppSnapshot,
  'activeSession' | 'hudNotice' | 'sessionRejected' | 'lastResult' | 'retryablePolish'
>

export type HudVisualState = 'recording' | 'processing' | 'error'

export interface HudStatus {
  state: SessionState
  visualState: HudVisualState
  /** The state of the dictation in words; empty for states that need none. */
  statusText: string
  /** The text in the pill when it doesn't show the sound level. */
  mainText: string
  canRetry: boolean
  isWide: boolean
}

export function hudStatus(source: HudStatusSource, t: Translate, now = Date.now()): HudStatus {
  const { activeSession: session, hudNotice: notice, sessionRejected, retryablePolish } = source
  const state = sessionRejected ? 'error' : hudSessionState(source)
  const visualState = hudVisualState(state, notice, sessionRejected)
  const statusText = hudStatusText(state, session, t)
  const mainText =
    (notice && noticeText(notice, t)) ||
    statusText ||
    (visualState === 'error' ? t('我们遇到了一些问题，请重试。') : '')
  // Without a session, only a notice of the presentation "hud" receives clicks.
  const hasButtons = session !== null || notice?.presentation === 'hud'
  const mayRetry = state === 'idle-recovered' || (state === 'error' && notice !== null && hasButtons)
  const canRetry = mayRetry && retryablePolish !== null && retryablePolish.expiresAt > now
  const isWide = visualState !== 'recording' && hudTextNeedsWide(mainText, session !== null || canRetry)
  return { state, visualState, statusText, mainText, canRetry, isWide }
}

const WORDS_IN = {
  application: '内容已插入',
  note: '内容已存入笔记',
  history: '内容已保存到历史',
  clipboard: '内容已复制到剪贴板',
}

function noticeText({ message, wordsIn }: HudNotice, t: Translate): string {
  if (!wordsIn) return message
  return t('{{problem}}。{{words}}', { problem: message.replace(/[.。]$/, ''), words: t(WORDS_IN[wordsIn]) })
}

/**
 * Once the user has stopped a dictation during its start, its state counts as "transcribing", even before it
 * has stopped.
 */
export function effectiveSessionState({ state, stopQueued }: DictationSession): SessionState {
  return stopQueued && (state === 'starting' || state === 'recording') ? 'transcribing' : state
}

/** The state of the running dictation. Without one it follows from the notice or the last result. */
export function hudSessionState({ activeSession, hudNotice, lastResult }: HudStatusSource): SessionState {
  if (activeSession) return effectiveSessionState(activeSession)
  if (hudNotice) return hudNotice.kind === 'error' ? 'error' : 'done'
  return lastResult ? 'done' : 'idle'
}

export function hudVisualState(
  state: SessionState,
  notice: HudNotice | null,
  isRejected: boolean,
): HudVisualState {
  const isListening = state === 'starting' || state === 'recording'
  if (isRejected || notice?.kind === 'error') return 'error'
  if (notice && !(notice.kind === 'info' && isListening)) return 'processing'
  if (isListening) return 'recording'
  return state === 'idle-recovered' || state === 'error' || state === 'cancelled' ? 'error' : 'processing'
}

export function hudStatusText(state: SessionState, session: DictationSession | null, t: Translate): string {
  const isEdit = session?.purpose === 'edit-selection'
  const isWriting = isEdit || session?.action === 'write'
  switch (state) {
    case 'starting':
    case 'recording':
      if (isEdit) return t('帮我写 · 改写选区')
      return isWriting ? t('帮我写 · 描述要写的内容') : t('正在听取')
    case 'transcribing':
      return isWriting ? t('正在识别指令') : t('正在转写')
    case 'correcting':
      if (isWriting) return t('AI 写作中…')
      return session?.trigger === 'hold' ? t('正在修正') : t('正在整理')
    case 'inserting':
      return isEdit ? t('替换选区') : t('正在输入')
    case 'empty':
      return isWriting ? t('未识别到指令') : t('未识别到内容')
    case 'idle-recovered':
      return t('会话异常中断')
    case 'error':
      return isWriting ? t('AI 写作失败') : t('AI 整理失败')
    default:
      return ''
  }
}
