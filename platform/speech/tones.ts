/**
 * Text as sound: a small code of audible tones that carries any text exactly through 16 kHz mono PCM, a sound
 * server's resampling and changes of volume. It lets tests speak any language into a microphone.
 *
 * A chord of 20 ms holds two bytes: four bands of 16 tones, one tone of each band sounding, four bits a band. Text
 * is cut into short frames: two fixed chords that give the timing, one with the length and its complement, the
 * UTF-8 bytes, and a checksum. A frame that was not heard well is left out, never guessed.
 */

export const TONE_SAMPLE_RATE = 16_000

const CHORD = 320
const WINDOW = 256
/** A chord is decoded from its middle only, away from its neighbours. */
const WINDOW_START = (CHORD - WINDOW) / 2
const RAMP = 24
const BANDS = 4
const TONES = 16
/**
 * Number of the lowest tone. Tones are multiples of the analysis window's frequency (62.5 Hz), so that none
 * is mistaken for another.
 */
const LOWEST_TONE = 8
const LOUDNESS = 0.2

const SYNC_FIRST = 0x05af
const SYNC_SECOND = 0xfa50
const FRAME_BYTES = 24
const REST = new Int16Array(TONE_SAMPLE_RATE / 20)

export function speakInTones(text: string): Int16Array {
  const chords = cutIntoFrames(text).flatMap(frameChords)
  const sound = new Int16Array(REST.length * 2 + chords.length * CHORD)
  chords.forEach((value, index) => {
    sound.set(playChord(value), REST.length + index * CHORD)
  })
  return sound
}

/** Cuts the text between characters, so that each frame can be decoded by itself. */
function cutIntoFrames(text: string): Uint8Array[] {
  const encoder = new TextEncoder()
  const frames: Uint8Array[] = []
  let piece = ''
  for (const character of text) {
    if (encoder.encode(piece + character).length > FRAME_BYTES) {
      frames.push(encoder.encode(piece))
      piece = ''
    }
    piece += character
  }
  if (piece) frames.push(encoder.encode(piece))
  return frames
}

function frameChords(bytes: Uint8Array): number[] {
  const chords = [SYNC_FIRST, SYNC_SECOND, (bytes.length << 8) | (~bytes.length & 0xff)]
  for (let index = 0; index < bytes.length; index += 2) {
    chords.push((bytes[index]! << 8) | (bytes[index + 1] ?? 0))
  }
  return [...chords, checksum(bytes)]
}

/** CRC-16 with the polynomial 0x1021. */
function checksum(bytes: Uint8Array): number {
  let sum = 0xffff
  for (const byte of bytes) {
    sum ^= byte << 8
    for (let bit = 0; bit < 8; bit++) sum = ((sum << 1) ^ (sum & 0x8000 ? 0x1021 : 0)) & 0xffff
  }
  return sum
}

function toneOf(value: number, band: number): number {
  return LOWEST_TONE + band * TONES + ((value >> (4 * (BANDS - 1 - band))) & 0xf)
}

function playChord(value: number): Int16Array {
  return Int16Array.from({ length: CHORD }, (_, time) => {
    let sample = 0
    for (let band = 0; band < BANDS; band++) {
      sample += Math.sin((2 * Math.PI * toneOf(value, band) * time) / WINDOW + band)
    }
    const ramp = Math.min(1, (time + 1) / RAMP, (CHORD - time) / RAMP)
    return Math.round(sample * ramp * LOUDNESS * 32767)
  })
}

/** Decodes text from a stream of sound and ignores all other sound. */
export class ToneListener {
  private sound = new Float32Array(0)

  /** Returns the text that became complete with this piece of sound. */
  hear(pcm: Int16Array): string {
    const sound = new Float32Array(this.sound.length + pcm.length)
    sound.set(this.sound)
    sound.set(pcm, this.sound.length)

    let text = ''
    let position = 0
    while (position + SEARCH_SPAN <= sound.length) {
      if (syncShare(sound, position) < SYNC_SHARE) {
        position += SEARCH_STEP
        continue
      }
      const start = finestStart(sound, position)
      const frame = readFrame(sound, start)
      if (frame === 'unfinished') break
      if (frame === 'unreadable') position += SEARCH_STEP
      else {
        text += frame.text
        position = frame.end - SEARCH_STEP
      }
    }
    this.sound = sound.slice(Math.min(position, sound.length))
    return text
  }
}

const SEARCH_STEP = 40
/** Number of samples needed to find a frame: both timing chords, and room to search for their exact start. */
const SEARCH_SPAN = 3 * CHORD
/** Share of the sound's energy that must lie in the tones of the timing chords. */
const SYNC_SHARE = 0.5

function syncShare(sound: Float32Array, start: number): number {
  return Math.min(
    chordShare(sound, start + WINDOW_START, SYNC_FIRST),
    chordShare(sound, start + CHORD + WINDOW_START, SYNC_SECOND),
  )
}

function chordShare(sound: Float32Array, from: number, value: number): number {
  let all = 0
  for (let time = from; time < from + WINDOW; time++) all += sound[time]! ** 2
  if (all === 0) return 0
  let heard = 0
  for (let band = 0; band < BANDS; band++) heard += tonePower(sound, from, WINDOW, toneOf(value, band))
  return (2 * heard) / (WINDOW * all)
}

/** The power of one tone (Goertzel's algorithm). */
function tonePower(sound: Float32Array, from: number, length: number, tone: number): number {
  const turn = 2 * Math.cos((2 * Math.PI * tone) / WINDOW)
  let last = 0
  let beforeLast = 0
  for (let time = from; time < from + length; time++) {
    const next = sound[time]! + turn * last - beforeLast
    beforeLast = last
    last = next
  }
  return last * last + beforeLast * beforeLast - turn * last * beforeLast
}

/** Finds the exact start of a frame: there both timing chords are loudest over their whole length. */
function finestStart(sound: Float32Array, coarse: number): number {
  let best = coarse
  let loudest = 0
  for (let start = coarse; start <= coarse + CHORD / 2; start += 4) {
    let power = 0
    for (let band = 0; band < BANDS; band++) {
      power += tonePower(sound, start, CHORD, toneOf(SYNC_FIRST, band))
      power += tonePower(sound, start + CHORD, CHORD, toneOf(SYNC_SECOND, band))
    }
    if (power > loudest) {
      loudest = power
      best = start
    }
  }
  return best
}

function readFrame(
  sound: Float32Array,
  start: number,
): { text: string; end: number } | 'unfinished' | 'unreadable' {
  const chordAt = (index: number) => readChord(sound, start + index * CHORD + WINDOW_START)
  const isHeard = (chords: number) => start + chords * CHORD <= sound.length

  if (!isHeard(3)) return 'unfinished'
  const header = chordAt(2)
  const length = header >> 8
  if (length === 0 || length > FRAME_BYTES || (header & 0xff) !== (~length & 0xff)) return 'unreadable'

  const dataChords = Math.ceil(length / 2)
  if (!isHeard(4 + dataChords)) return 'unfinished'
  const bytes = new Uint8Array(dataChords * 2)
  for (let index = 0; index < dataChords; index++) {
    const value = chordAt(3 + index)
    bytes.set([value >> 8, value & 0xff], index * 2)
  }
  const heard = bytes.subarray(0, length)
  if (chordAt(3 + dataChords) !== checksum(heard)) return 'unreadable'
  return { text: new TextDecoder().decode(heard), end: start + (4 + dataChords) * CHORD }
}

function readChord(sound: Float32Array, from: number): number {
  let value = 0
  for (let band = 0; band < BANDS; band++) {
    let loudest = -1
    let heard = 0
    for (let tone = 0; tone < TONES; tone++) {
      const power = tonePower(sound, from, WINDOW, LOWEST_TONE + band * TONES + tone)
      if (power > loudest) {
        loudest = power
        heard = tone
      }
    }
    value = (value << 4) | heard
  }
  return value
}
