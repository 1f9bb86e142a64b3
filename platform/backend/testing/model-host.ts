import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { PublishedModel } from '#shared/speech-models/published'

/**
 * A server that offers a speech model for Chinese for download. Its files are small and have no real content:
 * only their names count.
 */
export class ModelHost {
  readonly archive = packModel('tiny')
  readonly published: PublishedModel = {
    name: 'tiny',
    languages: ['zh'],
    bytes: this.archive.length,
    sha256: createHash('sha256').update(this.archive).digest('hex'),
  }
  /** Answers the next requests. Tests replace it to make downloads fail. */
  answer: RequestListener = this.handOut

  private constructor(private readonly server: Server) {}

  static async start(): Promise<ModelHost> {
    const server = createServer((request, response) => host.answer(request, response))
    const host = new ModelHost(server)
    await once(server.listen(0, '127.0.0.1'), 'listening')
    return host
  }

  get address(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}/`
  }

  /** Sends the archive, from the byte on that the request's `range` header names. */
  get handOut(): RequestListener {
    return ({ headers: { range } }, response) => {
      const size = this.archive.length
      const start = Number(/^bytes=(\d+)-$/.exec(range ?? '')?.[1] ?? 0)
      const headers = { 'content-length': size - start }
      if (!start) response.writeHead(200, headers)
      else response.writeHead(206, { ...headers, 'content-range': `bytes ${start}-${size - 1}/${size}` })
      response.end(this.archive.subarray(start))
    }
  }

  /** Sends only this many bytes of the archive and then nothing more, without closing the connection. */
  handOutUpTo(bytes: number): RequestListener {
    return (_, response) => {
      response.writeHead(200, { 'content-length': this.archive.length })
      response.write(this.archive.subarray(0, bytes))
    }
  }

  breakLines(): void {
    this.server.closeAllConnections()
  }

  close(): void {
    this.breakLines()
    this.server.close()
  }
}

/**
 * Packs a model. Two of its files must not be unpacked: a sample recording, and a link that points out of its
 * folder.
 */
function packModel(name: string): Buffer {
  const home = mkdtempSync(path.join(tmpdir(), 'published-model-'))
  const folder = path.join(home, name)
  mkdirSync(path.join(folder, 'test_wavs'), { recursive: true })
  for (const file of ['encoder_model.ort', 'decoder_model_merged.ort', 'tokens.txt', 'test_wavs/0.wav']) {
    writeFileSync(path.join(folder, file), file.repeat(10_000))
  }
  writeFileSync(path.join(folder, 'LICENSE'), 'Be kind.')
  symlinkSync('/etc/passwd', path.join(folder, 'link'))
  const archive = execFileSync('tar', ['--create', '--bzip2', '-C', home, name])
  rmSync(home, { recursive: true })
  return archive
}
