import { createWriteStream, mkdirSync, type WriteStream } from 'node:fs'
import { open, readdir, rename, rm, stat } from 'node:fs/promises'
import path from 'node:path'
import { finished } from 'node:stream/promises'
import { log } from '../diagnostics'
import { WAV_HEADER_BYTES, wavHeader } from './wav'

const UNFINISHED = '.pcm16.tmp'

/**
 * Writes the sound of one dictation to disk. The file has a WAV header from the start, so that finishing it,
 * also after a crash, takes no copy. When the disk fails, the recording ends there but the dictation goes on.
 */
export class RecordingFile {
  readonly #unfinished: string
  readonly #finished: string
  readonly #stream: WriteStream
  #failed = false
  #closing: Promise<void> | null = null

  constructor(folder: string, sessionId: string) {
    this.#unfinished = path.join(folder, sessionId + UNFINISHED)
    this.#finished = path.join(folder, `${sessionId}.wav`)
    // Creates the folder synchronously, because that is faster and the microphone opens only after it.
    try {
      mkdirSync(folder, { recursive: true })
    } catch {
      // Ignores that the folder can't be created: writing the recording then fails, and logs that.
    }
    this.#stream = createWriteStream(this.#unfinished)
    this.#stream.on('error', error => {
      this.#failed = true
      log('the recording could not be written', error)
    })
    this.#stream.write(wavHeader(0))
  }

  write(pcm: Buffer): void {
    if (!this.#failed) this.#stream.write(pcm)
  }

  /**
   * Closes the recording and gives the file its final name. Without any sound, the file is deleted instead.
   */
  finish(): Promise<void> {
    this.#closing ??= this.#end().then(() => closeRecording(this.#unfinished, this.#finished))
    return this.#closing
  }

  async discard(): Promise<void> {
    this.#closing ??= this.#end()
    await this.#closing
    await Promise.all([rm(this.#unfinished, { force: true }), rm(this.#finished, { force: true })])
  }

  async #end(): Promise<void> {
    this.#stream.end()
    await finished(this.#stream).catch(() => {})
  }
}

/** Finishes the recordings that a crash has left behind. Must run before any dictation starts to record. */
export async function recoverRecordings(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => [])
  const unfinished = names.filter(name => name.endsWith(UNFINISHED)).map(name => path.join(folder, name))
  await Promise.all(unfinished.map(file => closeRecording(file, `${file.slice(0, -UNFINISHED.length)}.wav`)))
}

async function closeRecording(unfinished: string, finishedName: string): Promise<void> {
  try {
    const soundBytes = (await stat(unfinished)).size - WAV_HEADER_BYTES
    if (soundBytes <= 0) return await rm(unfinished)
    const file = await open(unfinished, 'r+')
    try {
      await file.write(wavHeader(soundBytes), 0, WAV_HEADER_BYTES, 0)
    } finally {
      // Flushes the recording to the disk, because a power failure could leave the file empty. Doesn't wait
      // for that, because the user is waiting for their text.
      file
        .sync()
        .catch(() => {})
        .finally(() => file.close())
    }
    await rename(unfinished, finishedName)
  } catch (error) {
    log('the recording could not be finished', error)
  }
}
