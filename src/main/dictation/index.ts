import type { Unsubscribe } from '#desktop/contract'
import type { Serving } from '../base/feature'
import { updatePowerSaveBlocker } from '../base/power-save'
import { mainState } from '../base/state'
import type { DictationCollaborators, DictationServices } from './collaborators'
import { cancelSession } from './ending/cancel-session'
import { DictationFile } from './ending/dictation-file'
import { LockedScreen } from './ending/locked-screen'
import { handleRuntimeLost, recordQuitDictation, superviseStreams } from './ending/runtime-supervision'
import { inlineCorrectionRequests } from './inline-correction'
import { attachAsrEventListeners } from './session-events'
import { sessionRequests } from './session-requests'
import { MicrophoneTest } from './sound/microphone-test'
import { MuteFile } from './sound/mute-file'
import { recordingCuePlayed } from './sound/recording-cues'
import { SystemAudio } from './sound/system-audio-mute'
import { startSession } from './start/session-start'
import { handleRetryRealtimePolish } from './stop/polish-retry'
import { stopSession } from './stop/session-stop'

/** The dictation feature: everything from pressing the hotkey to delivering the text. */
export function createDictation(
  collaborators: DictationCollaborators,
  userDataFolder: string,
): Serving<'startSession' | 'stopSession' | 'cancelSession'> {
  const { runtime } = collaborators
  const services: DictationServices = {
    ...collaborators,
    systemAudio: new SystemAudio(runtime, new MuteFile(userDataFolder)),
    microphoneTest: new MicrophoneTest(runtime),
  }
  const file = new DictationFile(userDataFolder)
  const lockedScreen = new LockedScreen(services)
  let undo: Unsubscribe[] = []
  let hasStopped = false
  return {
    name: 'dictation',
    host: {
      startSession: (purpose, options) => startSession(services, purpose, options),
      stopSession: (trigger, options) => stopSession(services, trigger, options),
      cancelSession: options => cancelSession(services, options),
    },
    requests: {
      ...sessionRequests(services),
      ...inlineCorrectionRequests(services),
      retryRealtimePolish: () => handleRetryRealtimePolish(services),
    },
    messages: { notifyRecordingSoundPlayed: (_page, message) => recordingCuePlayed(message) },

    start() {
      undo = [attachAsrEventListeners(services), superviseStreams(services)]
    },
    beforeWindows: () => file.recover(services),
    snapshotSent() {
      file.update()
      updatePowerSaveBlocker()
    },
    runtimeReady: () => services.systemAudio.recoverSystemAudioOnStartup(),
    locked: () => lockedScreen.endDictation(),
    woke: () => lockedScreen.tellUser(),
    runtimeLost: end => handleRuntimeLost(services, end),
    async flush() {
      if (hasStopped) {
        await recordQuitDictation(services)
        await Promise.all([...mainState.unfinishedDeliveries].map(delivery => delivery.cutShort?.()))
      }
      await file.flush()
    },
    stop() {
      hasStopped = true
      // Save the latest text, in case only the next start can add the dictation to the history.
      file.update()
      for (const remove of undo.splice(0)) remove()
    },
    // End the microphone test here, where a deadline applies: the runtime program may hang.
    shutDown: () => services.microphoneTest.endMicTest(),
  }
}
