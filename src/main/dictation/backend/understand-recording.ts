import type { SpeechLanguage } from '#shared/languages'
import type { DictationCollaborators } from '../collaborators'
import { replayStreamOf } from './realtime-session'

export interface KeptRecording {
  sessionId: string
  filePath: string
  language: SpeechLanguage
}

/** The polished text of a dictation that is over; empty when nobody spoke. */
export async function understandRecording(
  { runtime, createAsrSession }: Pick<DictationCollaborators, 'runtime' | 'createAsrSession'>,
  { sessionId, ...recording }: KeptRecording,
): Promise<string> {
  const { finalText, error } = await runtime.replayAsr({
    ...replayStreamOf(await createAsrSession()),
    ...recording,
    // Nothing that is told of it belongs to the dictation of then.
    sessionId: `late-${sessionId}`,
    outputMode: 'structure',
    pace: 'fast',
    speakAtMs: 0,
    readyDelayMs: 0,
    tailSilenceMs: 0,
  })
  if (!finalText && error) throw new Error(error)
  return finalText
}
