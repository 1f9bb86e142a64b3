import { parseEmbeddedErrorJson } from '#shared/errors/envelope'
import type { SpeechLanguage } from '#shared/languages'
import type { DictationCollaborators } from '../collaborators'
import { replayStreamOf } from './realtime-session'

export interface KeptRecording {
  sessionId: string
  filePath: string
  language: SpeechLanguage
}

/** The polished text of a dictation that is over; empty when nobody spoke, or when the recording can't be read. */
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
    // Nothing that is told of it belongs to the dictation of then.
    sessionId: `late-${sessionId}`,
    outputMode: 'structure',
    punctuationMode,
    pace: 'fast',
    speakAtMs: 0,
    readyDelayMs: 0,
    tailSilenceMs: 0,
  } as const
  const reply = await runtime.replayAsr(request).catch(error => {
    // It will be no better the next time.
    if (parseEmbeddedErrorJson(String(error)).code === 'unsupported_recording') return null
    throw error
  })
  // What came before a line broke would pass for the whole text, and nothing for silence.
  if (reply && !reply.asrDoneSeen) throw new Error(reply.error ?? reply.closeReason)
  return reply?.finalText ?? ''
}
