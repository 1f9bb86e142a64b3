import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import { createInterface } from 'node:readline'

/** The program opens its input by name, which works for a pipe but not for the socket that Node gives a child. */
const COMMAND = 'cat | pocketsphinx_continuous -infile /dev/stdin -logfn /dev/null'

/**
 * Recognises English in processes of its own, which say a line of text at every pause of the speaker. A machine
 * without the program recognises nothing; that is no reason to end the dictation.
 */
export class EnglishRecogniser {
  private readonly process: ChildProcessWithoutNullStreams
  private readonly ended: Promise<void>

  constructor(onText: (text: string) => void) {
    // A group of their own, so that they can be ended together. They also end by themselves with their input.
    this.process = spawn('sh', ['-c', COMMAND], { detached: true })
    this.process.on('error', () => {})
    this.process.stdin.on('error', () => {})
    this.process.stderr.resume()
    const lines = createInterface({ input: this.process.stdout })
    lines.on('line', line => {
      if (line.trim()) onText(line.trim())
    })
    this.ended = new Promise(resolve => this.process.once('close', () => resolve()))
  }

  hear(pcm: Int16Array): void {
    if (this.process.stdin.writable)
      this.process.stdin.write(Buffer.from(pcm.buffer, pcm.byteOffset, pcm.byteLength))
  }

  /** Settles when everything heard has been recognised. */
  async finish(): Promise<void> {
    this.process.stdin.end()
    await this.ended
  }

  stop(): void {
    if (this.process.pid && this.process.exitCode === null) process.kill(-this.process.pid, 'SIGKILL')
  }
}
