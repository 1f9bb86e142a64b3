// Answers the requests of pages to dictate, to edit a note by voice and to test the microphone.
import type { DictationSession, TranscriptionResult } from '#shared/dictation/records'
import type { SessionStopOptions } from '../base/dictation-records'
import { cancelSession, startSession, stopSession } from '../base/host'
import type { RequestHandlers } from '../base/requests'
import { liveSession } from '../base/running-session'
import { mainState } from '../base/state'
import type { DictationServices } from './collaborators'
import { startEditSelectionSession } from './start/session-start'

export function sessionRequests(services: DictationServices): RequestHandlers {
  const { runtime, microphoneTest } = services
  return {
    startSession: () => startSession(),
    stopSession: () => stop(),
    toggleSession: () => (runningAction() ? stop() : startSession()),
    /** Starts or stops a dictation into a text field of the page. Does nothing during any other dictation. */
    toggleAppInputSession() {
      const action = runningAction()
      if (!action) return startSession('dictation', { action: 'composer' })
      return action === 'composer' ? stop({ handsTextBack: true }) : null
    },
    async cancelSession() {
      await cancelSession()
      return mainState.lastBroadcastedSnapshot!
    },
    getAudioLevels: (_page, sessionId) => runtime.getAudioLevels(sessionId),

    async startNoteVoiceEdit(_page, { selectedText, ...noteEditTarget }) {
      if (!selectedText.trim()) return { ok: false, reason: 'empty-selection' }
      if (runningAction()) return { ok: false, reason: 'busy' }
      try {
        const edit = { selectedText, noteEditTarget }
        const { sessionId } = await startEditSelectionSession(services, edit)
        return { ok: true, sessionId }
      } catch (error) {
        return { ok: false, reason: error instanceof Error ? error.message : String(error) }
      }
    },
    async cancelNoteVoiceEdit(_page, { sessionId }) {
      const { activeSession, activePartialText } = mainState
      if (activeSession?.sessionId !== sessionId || !isNoteVoiceEdit(activeSession)) return
      // The user may just have left the note during a voice edit: keep the recognised text in the history.
      await cancelSession({ keepsWords: Boolean(activePartialText) })
    },

    async startMicTest(_page, deviceId = '') {
      // Refuse the microphone test during a dictation, also while that is still starting. The error has the
      // same form as the runtime program's, so that the page shows the same message.
      if (runningAction()) throw new Error(JSON.stringify({ code: 'mic_busy' }))
      return microphoneTest.beginMicTest(deviceId)
    },
    async getMicTestLevels(_page, sessionId) {
      // End the microphone test if the main window is hidden: the user no longer sees the sound levels.
      if (mainState.mainWindow?.isVisible() === false) await microphoneTest.endMicTest(sessionId)
      return microphoneTest.readMicTestLevels(sessionId)
    },
    stopMicTest: (_page, sessionId) => microphoneTest.endMicTest(sessionId),
  }
}

function stop(options?: SessionStopOptions): Promise<TranscriptionResult | null> {
  return stopSession('click', { returnFocusAfterCommit: true, ...options })
}

function runningAction(): DictationSession['action'] | undefined {
  return (liveSession() ?? mainState.pendingHudSession)?.action
}

function isNoteVoiceEdit({ purpose, selectionSource }: DictationSession): boolean {
  return purpose === 'edit-selection' && selectionSource === 'note-editor'
}
