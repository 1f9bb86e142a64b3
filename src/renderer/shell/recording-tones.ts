import type { DesktopApi } from '#shared/desktop-api'

type ToneKind = 'start' | 'end'

const C5 = 523.25
const E5 = 659.25
const NOTES: Record<ToneKind, number[]> = { start: [C5, E5], end: [E5, C5] }

// Times within a tone, in seconds. `LOUDNESS` is a factor from 0 to 1.
const LEAD = 0.005
const NOTE = 0.055
const RISE = 0.005
const TAIL = 0.01
const LOUDNESS = 0.45

/**
 * The audio output is opened this long after the page has started. Opening it blocks the page for a quarter
 * of a second, so the user should see the page first.
 */
const WARM_UP_AFTER_MS = 1000

/**
 * An open audio output uses CPU time even in silence, so it is suspended between sounds. The delay is needed
 * because the end of a sound is still on its way to the speaker when the page reports it as played.
 */
const REST_AFTER_MS = 1000

let output: AudioContext | null = null
let soundsInPlay = 0
let resting: ReturnType<typeof setTimeout> | undefined

/** Schedules sounds and waits until the last one has ended, which can be late on a busy computer. */
async function playSounds(schedule: (context: AudioContext) => OscillatorNode): Promise<void> {
  if (typeof AudioContext === 'undefined') return
  output ??= new AudioContext()
  soundsInPlay += 1
  clearTimeout(resting)
  try {
    await output.resume()
    const last = schedule(output)
    await new Promise(resolve => last.addEventListener('ended', resolve))
  } finally {
    soundsInPlay -= 1
    if (soundsInPlay === 0) resting = setTimeout(() => void output?.suspend(), REST_AFTER_MS)
  }
}

function scheduleNote(context: AudioContext, frequency: number, start: number): OscillatorNode {
  const gain = new GainNode(context, { gain: 0 })
  const oscillator = new OscillatorNode(context, { frequency })
  gain.gain.setValueAtTime(0, start)
  gain.gain.linearRampToValueAtTime(LOUDNESS, start + RISE)
  gain.gain.linearRampToValueAtTime(0, start + NOTE)
  oscillator.connect(gain).connect(context.destination)
  oscillator.start(start)
  oscillator.stop(start + NOTE + TAIL)
  return oscillator
}

/** Plays a recording's start or end tone. Resolves when it has ended, or at once if it can't be played. */
export async function playRecordingTone(kind: ToneKind): Promise<void> {
  try {
    await playSounds(context => {
      const start = context.currentTime + LEAD
      const notes = NOTES[kind].map((frequency, index) =>
        scheduleNote(context, frequency, start + index * NOTE),
      )
      return notes.at(-1)!
    })
  } catch (error) {
    console.error('[nuv-renderer] recording-sound play failed', error)
  }
}

/** Plays a silent sound, because the first sound of a page is always delayed. */
async function warmUp(): Promise<void> {
  try {
    await playSounds(context => {
      const oscillator = new OscillatorNode(context)
      oscillator.connect(new GainNode(context, { gain: 0 })).connect(context.destination)
      oscillator.start()
      oscillator.stop(context.currentTime + TAIL)
      return oscillator
    })
  } catch (error) {
    console.error('[nuv-renderer] recording-sound warmup failed', error)
  }
}

/** Plays tones for the main process and reports when each has ended: the main process waits for that. */
export function playTonesOnRequest(api: DesktopApi): () => void {
  const warmingUp = setTimeout(warmUp, WARM_UP_AFTER_MS)
  const stopListening = api.onPlayRecordingSound(async ({ kind, requestId }) => {
    await playRecordingTone(kind)
    api.notifyRecordingSoundPlayed(requestId)
  })
  return () => {
    clearTimeout(warmingUp)
    stopListening()
  }
}
