// Looks at a recording before a long start: a wrong name should not be told after minutes.
import { readFile } from 'node:fs/promises'

/** How long a WAV file plays, in seconds. Throws what a user can do something about. */
export async function readDuration(file) {
  const bytes = await readFile(file).catch(error => {
    throw new Error(error.code === 'ENOENT' ? `There is no file ${file}` : `${file} can't be read`)
  })
  const chunks = new Map()
  if (bytes.toString('latin1', 0, 4) === 'RIFF' && bytes.toString('latin1', 8, 12) === 'WAVE') {
    for (let start = 12; start + 8 <= bytes.length; ) {
      const end = start + 8 + bytes.readUInt32LE(start + 4)
      chunks.set(bytes.toString('latin1', start, start + 4), bytes.subarray(start + 8, end))
      // Chunks begin at even places.
      start = end + (end % 2)
    }
  }
  const format = chunks.get('fmt ')
  const bytesPerSecond = format && format.length >= 16 ? format.readUInt32LE(8) : 0
  const sound = chunks.get('data')
  if (!bytesPerSecond || !sound?.length) throw new Error(`${file} holds no sound in the WAV format`)
  return sound.length / bytesPerSecond
}
