export const WAVEFORM_BAR_COUNT = 52

const TALLEST = 18
const LOWEST = 3

/**
 * Heights of the bars in pixels. They are computed from the id of the recording, not from its sound: so each
 * recording has a waveform of its own, at once, and always the same.
 */
export function buildPseudoWaveform(sessionId: string): number[] {
  const random = randomNumbers(sessionId)
  return Array.from({ length: WAVEFORM_BAR_COUNT }, (_, index) => {
    const envelope = Math.sin((Math.PI * index) / WAVEFORM_BAR_COUNT) ** 0.45
    const amplitude = 0.28 + 0.72 * random()
    const spike = random() > 0.85 ? 1.25 : 1
    return Math.max(LOWEST, Math.round(envelope * amplitude * spike * TALLEST))
  })
}

function randomNumbers(seed: string): () => number {
  let state = 0
  for (let index = 0; index < seed.length; index++) {
    state = ((state << 5) - state + seed.charCodeAt(index)) | 0
  }
  return () => {
    state ^= state << 13
    state ^= state >> 17
    state ^= state << 5
    return (Math.abs(state) % 1000) / 1000
  }
}

export function formatPlaybackTime(seconds: number): string {
  if (!Number.isFinite(seconds)) return '0:00'
  const whole = Math.floor(seconds)
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
