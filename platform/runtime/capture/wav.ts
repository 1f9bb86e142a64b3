import { readFile } from 'node:fs/promises'
import { RuntimeFailure } from '../failure'

export const SAMPLE_RATE = 16_000
export const BYTES_PER_SAMPLE = 2
export const WAV_HEADER_BYTES = 44

/** Creates the header of a WAV file with 16 kHz sound, one channel of 16-bit samples. */
export function wavHeader(soundBytes: number): Buffer {
  const header = Buffer.alloc(WAV_HEADER_BYTES)
  header.write('RIFF', 0)
  header.writeUInt32LE(WAV_HEADER_BYTES - 8 + soundBytes, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(SAMPLE_RATE, 24)
  header.writeUInt32LE(SAMPLE_RATE * BYTES_PER_SAMPLE, 28)
  header.writeUInt16LE(BYTES_PER_SAMPLE, 32)
  header.writeUInt16LE(BYTES_PER_SAMPLE * 8, 34)
  header.write('data', 36)
  header.writeUInt32LE(soundBytes, 40)
  return header
}

export interface WavSound {
  sampleRate: number
  channels: number
  /** The sound as 16-bit samples, with the channels interleaved. */
  pcm: Buffer
}

export async function readWav(path: string): Promise<WavSound> {
  const file = await readFile(path)
  let format: { sampleRate: number; channels: number } | null = null
  for (let at = 12; at + 8 <= file.length; ) {
    const name = file.toString('latin1', at, at + 4)
    const length = file.readUInt32LE(at + 4)
    const body = file.subarray(at + 8, at + 8 + length)
    if (name === 'fmt ' && body.readUInt16LE(0) === 1 && body.readUInt16LE(14) === 16) {
      format = { sampleRate: body.readUInt32LE(4), channels: body.readUInt16LE(2) }
    }
    if (name === 'data' && format) return { ...format, pcm: body }
    at += 8 + length + (length % 2)
  }
  throw new RuntimeFailure('unsupported_recording', 'The recording holds no 16-bit PCM sound')
}
