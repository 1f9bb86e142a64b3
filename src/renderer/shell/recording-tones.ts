import type { DesktopApi } from '#shared/desktop-api'

type ToneKind = 'start' | 'end'

const C5 = 523.25
const E5 = 659.25
const NOTES: Record<ToneKind, number[]> = { start: [C5, E5], end: [E5, C5] }

// In seconds.
const LEAD = 0.005
const NOTE = 0.055
const RISE = 0.005
const TAIL = 0.01
const LOUDNESS = 0.45

let output: AudioContext | null = null

/** Null when the page can't make itself heard. */
async function audibleOutput(): Promise<AudioContext | null> {
  if (typeof AudioContext === 'undefined') return null
  output ??= new AudioContext()
  if (output.state !== 'running' && output.state !== 'closed') await output.resume()
  return output.state === 'closed' ? null : output
}

function scheduleNote(context: AudioContext, frequency: number, start: number): void {
  const gain = new GainNode(context, { gain: 0 })
  const oscillator = new OscillatorNode(context, { frequency })
  gain.gain.setValueAtTime(0, start)
  gain.gain.linearRampToValueAtTime(LOUDNESS, start + RISE)
  gain.gain.linearRampToValueAtTime(0, start + NOTE)
  oscillator.connect(gain).connect(context.destination)
  oscillator.start(start)
  oscillator.stop(start + NOTE + TAIL)
}

/** Finishes with the tone, or at once when nothing can be heard. */
export async function playRecordingTone(kind: ToneKind): Promise<void> {
  try {
    const context = await audibleOutput()
    if (!context) return
    const start = context.currentTime + LEAD
    const notes = NOTES[kind]
    notes.forEach((frequency, index) => void scheduleNote(context, frequency, start + index * NOTE))
    const seconds = LEAD + notes.length * NOTE + TAIL
    await new Promise(resolve => setTimeout(resolve, seconds * 1000))
  } catch (error) {
    console.error('[nuv-renderer] recording-sound play failed', error)
  }
}

/** The first sound of a page comes late, so a silent one goes ahead. */
async function warmUp(): Promise<void> {
  try {
    const context = await audibleOutput()
    if (!context) return
    const oscillator = new OscillatorNode(context)
    oscillator.connect(new GainNode(context, { gain: 0 })).connect(context.destination)
    oscillator.start()
    oscillator.stop(context.currentTime + TAIL)
  } catch (error) {
    console.error('[nuv-renderer] recording-sound warmup failed', error)
  }
}

/** The main process waits for each answer before it records. */
export function playTonesOnRequest(api: DesktopApi): () => void {
  void warmUp()
  return api.onPlayRecordingSound(async ({ kind, requestId }) => {
    await playRecordingTone(kind)
    api.notifyRecordingSoundPlayed(requestId)
  })
}
