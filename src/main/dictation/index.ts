import type { Unsubscribe } from '#desktop/contract'
import type { Feature } from '../base/feature'
import { setQueuedStopListener } from '../base/session-lifecycle'
import type { DictationCollaborators, DictationServices } from './collaborators'
import { DictationFile } from './dictation-file'
import { MicrophoneTest } from './microphone-test'
import { MuteFile } from './mute-file'
import { handleRetryRealtimePolish } from './polish-retry'
import { releaseCaptureForQueuedStop } from './queued-stop'
import { recordingCuePlayed } from './recording-cues'
import { handleRuntimeLost, recordQuitDictation, superviseStreams } from './runtime-supervision'
import { cancelSession } from './session-cancel'
import { attachAsrEventListeners } from './session-events'
import { sessionRequests } from './session-requests'
import { startSession } from './session-start'
import { stopForText, stopSession } from './session-stop'
import { SystemAudio } from './system-audio-mute'

/** From the key to the text. */
export function createDictation(collaborators: DictationCollaborators, userDataFolder: string): Feature {
  const { runtime } = collaborators
  const services: DictationServices = {
    ...collaborators,
    systemAudio: new SystemAudio(runtime, new MuteFile(userDataFolder)),
    microphoneTest: new MicrophoneTest(runtime),
  }
  const file = new DictationFile(userDataFolder)
  let undo: Unsubscribe[] = []
  let hasStopped = false
  return {
    name: 'dictation',
    host: {
      startSession: (purpose, options) => startSession(services, purpose, options),
      stopSession: (trigger, options) => stopSession(services, trigger, options),
      stopForText: () => stopForText(services),
      cancelSession: () => cancelSession(services),
    },
    requests: {
      ...sessionRequests(services),
      retryRealtimePolish: () => handleRetryRealtimePolish(services),
    },
    messages: { recordingSoundPlayed: (_page, message) => recordingCuePlayed(message) },

    start() {
      setQueuedStopListener(() => void releaseCaptureForQueuedStop(services))
      undo = [
        attachAsrEventListeners(services),
        superviseStreams(services),
        () => setQueuedStopListener(null),
      ]
    },
    beforeWindows: () => file.recover(services),
    snapshotSent: () => file.follow(),
    runtimeReady: () => services.systemAudio.recoverSystemAudioOnStartup(),
    runtimeLost: end => handleRuntimeLost(services, end),
    async flush() {
      if (hasStopped) await recordQuitDictation(services)
      await file.flush()
    },
    stop() {
      hasStopped = true
      for (const remove of undo.splice(0)) remove()
    },
    // It waits for the runtime program, which may have stopped answering.
    shutDown: () => services.microphoneTest.endMicTest(),
  }
}
