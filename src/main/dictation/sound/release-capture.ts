import { mainState } from '../../base/state'
import type { RuntimeClient } from '../../runtime/client'
import { releaseActiveSystemAudioMute } from './system-audio-mute'

export interface CaptureRelease {
  /** False when the microphone may still be held: the stop will release it. */
  stopped: Promise<boolean>
  /** Settles when the computer has its sound back, or when nothing has stopped. */
  restored: Promise<void>
  /** For those who learn in another way that the microphone is free. Restores the sound once. */
  confirmStopped(): Promise<void>
}

/** At every stop: the user has said everything, so neither the microphone nor the silence waits for the text. */
export function releaseCaptureEarly(
  runtime: Pick<RuntimeClient, 'releaseCapture'>,
  sessionId: string,
): CaptureRelease {
  // By the time that it is released, a newer dictation may have its own.
  const mute = mainState.activeSystemAudioMute
  let restoring: Promise<void> | null = null
  const confirmStopped = () => {
    restoring ??= releaseActiveSystemAudioMute(mute)
    return restoring
  }
  const stopped = release(runtime, sessionId)
  return { stopped, restored: restoreAfter(stopped, confirmStopped), confirmStopped }
}

async function release(runtime: Pick<RuntimeClient, 'releaseCapture'>, sessionId: string): Promise<boolean> {
  try {
    return (await runtime.releaseCapture(sessionId)).captureStopped
  } catch (error) {
    console.warn('[nuv] early capture release failed; stop will retry', error)
    return false
  }
}

async function restoreAfter(stopped: Promise<boolean>, confirmStopped: () => Promise<void>): Promise<void> {
  try {
    if (await stopped) await confirmStopped()
  } catch (error) {
    console.warn('[nuv] restore audio after capture release failed', error)
  }
}
