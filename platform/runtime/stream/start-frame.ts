import type { StartFrame } from '../../speech/protocol'

/** Creates the frame that opens a speech stream, from the fields of a request that concern the back end. */
export function startFrameOf(request: Omit<StartFrame, 'type'>): StartFrame {
  const { language, sampleRate, channels, frameMs, sceneId, voiceUi } = request
  return { type: 'start', language, sampleRate, channels, frameMs, sceneId, voiceUi }
}
