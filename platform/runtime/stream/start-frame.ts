import type { StartFrame } from '../../speech/protocol'

/** What the back end hears of a request for a speech stream. */
export function startFrameOf(request: Omit<StartFrame, 'type'>): StartFrame {
  const { language, sampleRate, channels, frameMs, sceneId, voiceUi } = request
  return { type: 'start', language, sampleRate, channels, frameMs, sceneId, voiceUi }
}
