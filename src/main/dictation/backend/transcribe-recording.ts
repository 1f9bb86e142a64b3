import { parseEmbeddedErrorJson } from '#shared/errors/envelope'
import type { SpeechLanguage } from '#shared/languages'
import type { DictationCollaborators } from '../collaborators'
import { replayStreamOf } from './realtime-session'

export interface KeptRecording {
  sessionId: string
  filePath: string
  language: SpeechLanguage
}

/** Transcribes and polishes an earlier recording. The text of a silent or unreadable one is empty. */
export async function transcribeRecording(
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
    // A separate id keeps the events of this transcription apart from those of the original dictation.
    sessionId: `late-${sessionId}`,
    outputMode: 'structure',
    punctuationMode,
    pace: 'fast',
    speakAtMs: 0,
    readyDelayMs: 0,
    tailSilenceMs: 0,
  } as const
  const reply = await runtime.replayAsr(request).catch(error => {
    // Return an empty text for an unreadable recording, since a retry wouldn't change that.
    if (parseEmbeddedErrorJson(String(error)).code === 'unsupported_recording') return null
    throw error
  })
  // Throw if the connection broke early: the text is incomplete then, and an empty one doesn't mean silence.
  if (reply && !reply.asrDoneSeen) throw new Error(reply.error ?? reply.closeReason)
  return reply?.finalText ?? ''
}
