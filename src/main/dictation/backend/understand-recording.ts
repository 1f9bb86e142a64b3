import { parseEmbeddedErrorJson } from '#shared/errors/envelope'
import type { SpeechLanguage } from '#shared/languages'
import type { DictationCollaborators } from '../collaborators'
import { replayStreamOf } from './realtime-session'

export interface KeptRecording {
  sessionId: string
  filePath: string
  language: SpeechLanguage
}

/**
 * Transcribes and polishes the recording of an earlier dictation. The text is empty when nobody spoke, or
 * when the recording can't be read.
 */
export async function understandRecording(
  {
    runtime,
    settings,
    createAsrSession,
  }: Pick<DictationCollaborators, 'runtime' | 'settings' | 'createAsrSession'>,
  { sessionId, ...recording }: KeptRecording,
): Promise<string> {
  const { punctuationMode } = await settings.read()
  const request = {
    ...replayStreamOf(await createAsrSession()),
    ...recording,
    // An id of its own, so that events of this transcription aren't taken for events of the original
    // dictation.
    sessionId: `late-${sessionId}`,
    outputMode: 'structure',
    punctuationMode,
    pace: 'fast',
    speakAtMs: 0,
    readyDelayMs: 0,
    tailSilenceMs: 0,
  } as const
  const reply = await runtime.replayAsr(request).catch(error => {
    // The recording is unreadable, and a retry wouldn't change that.
    if (parseEmbeddedErrorJson(String(error)).code === 'unsupported_recording') return null
    throw error
  })
  // The connection broke early: the partial text is not the whole text, and an empty text doesn't mean
  // silence.
  if (reply && !reply.asrDoneSeen) throw new Error(reply.error ?? reply.closeReason)
  return reply?.finalText ?? ''
}
