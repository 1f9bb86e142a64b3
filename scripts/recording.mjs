// Checks a recording before the demonstration starts, so that a wrong file name is reported at once and not
// after minutes.
import { readFile } from 'node:fs/promises'

/**
 * Returns how long a WAV file plays, in seconds. Throws an error with a message for the user when the file is
 * missing or holds no sound.
 */
export async function readDuration(file) {
  const bytes = await readFile(file).catch(error => {
    throw new Error(error.code === 'ENOENT' ? `There is no file ${file}` : `${file} can't be read`)
  })
  const chunks = new Map()
  if (bytes.toString('latin1', 0, 4) === 'RIFF' && bytes.toString('latin1', 8, 12) === 'WAVE') {
    for (let start = 12; start + 8 <= bytes.length; ) {
      const end = start + 8 + bytes.readUInt32LE(start + 4)
      chunks.set(bytes.toString('latin1', start, start + 4), bytes.subarray(start + 8, end))
      // Skips the padding after a chunk of odd length: in WAV files, chunks begin at even offsets.
      start = end + (end % 2)
    }
  }
  const format = chunks.get('fmt ')
  const bytesPerSecond = format && format.length >= 16 ? format.readUInt32LE(8) : 0
  const sound = chunks.get('data')
  if (!bytesPerSecond || !sound?.length) throw new Error(`${file} holds no sound in the WAV format`)
  return sound.length / bytesPerSecond
}
