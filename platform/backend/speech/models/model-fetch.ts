import { existsSync, statSync } from 'node:fs'
import { appendFile, mkdir, rename, rm, statfs } from 'node:fs/promises'
import path from 'node:path'
import type { SpeechLanguage } from '#shared/languages'
import type { PublishedModel } from '#shared/speech-models/published'
import type { SpeechModel, SpeechModelFailure } from '#shared/speech-models/records'
import { reportFailure } from '../../failures'
import { modelIn } from '../recogniser/model'
import { desktopProxies } from './desktop-proxies'
import { fetchArchive } from './fetch-archive'
import { FetchFailure } from './fetch-failure'
import { unpackModel } from './unpack-model'

/** An unpacked model is at most this many times as large as its archive. */
const UNPACKED_SIZE = 1.5

export type FetchOptions = {
  /** Address at which the archives with speech models are published, without a file name. */
  address: string
  /** Folder in which the folder of the model is created. */
  dataFolder: string
}

/**
 * Downloads and unpacks one speech model. The size and the name of the archive file show how far the download
 * has come and whether the user has stopped it, so the next back end can continue.
 */
export class ModelFetch {
  /** Aborts the download; `null` when none is running. */
  private control: AbortController | null = null
  /** Whether the download was requested again while it was running, for example because the network is back. */
  private isWantedAgain = false
  private work: Promise<unknown> = Promise.resolve()
  private current: SpeechModel
  /** Folder of the unpacked model. */
  readonly folder: string
  /** Folder for the downloaded archive, and for the model until it is completely unpacked. */
  private readonly workFolder: string
  private readonly archive: string
  private readonly stoppedArchive: string

  constructor(
    private readonly model: PublishedModel,
    private readonly options: FetchOptions,
  ) {
    const { languages, name } = model
    this.folder = path.join(options.dataFolder, languages.length === 1 ? languages[0]! : name)
    this.workFolder = path.join(options.dataFolder, 'fetched')
    this.archive = path.join(this.workFolder, `${name}.tar.bz2`)
    this.stoppedArchive = `${this.archive}.stopped`
    this.current = existsSync(this.stoppedArchive)
      ? { state: 'stopped', ...this.progress() }
      : { state: 'missing', totalBytes: model.bytes }
  }

  get languages(): SpeechLanguage[] {
    return this.model.languages
  }

  get state(): SpeechModel {
    return this.current
  }

  get isRunning(): boolean {
    return this.control !== null
  }

  /** Continues a download that was neither complete nor stopped when the last back end exited. */
  resume(): void {
    if (!existsSync(this.archive)) return
    if (modelIn(this.folder)) void rm(this.archive)
    else this.start()
  }

  start(): void {
    this.isWantedAgain = this.control !== null
    if (this.control) return
    const control = new AbortController()
    this.control = control
    this.current = { state: 'fetching', ...this.progress() }
    this.work = this.work.then(() => this.run(control.signal))
  }

  /**
   * Stops the download. One that has failed is marked as stopped, too: otherwise the next back end would
   * start it again.
   */
  stop(): void {
    if (!this.control && this.current.state !== 'failed') return
    this.control?.abort()
    this.control = null
    this.current = { state: 'stopped', ...this.progress() }
    this.work = this.work
      .then(() => this.markStopped())
      .catch(error => reportFailure('a download could not be marked as stopped', error))
  }

  async close(): Promise<void> {
    this.control?.abort()
    await this.work
  }

  private async markStopped(): Promise<void> {
    await mkdir(this.workFolder, { recursive: true })
    if (existsSync(this.archive)) await rename(this.archive, this.stoppedArchive)
    // Creates the file that marks the download as stopped, or keeps an existing one with its data.
    else await appendFile(this.stoppedArchive, '')
  }

  private async run(signal: AbortSignal): Promise<void> {
    if (signal.aborted) return
    const failure = await this.bring(signal).then(
      () => null,
      error => ({ error }),
    )
    // Leave the state of a stopped download as it is: `stop` has already set it.
    if (signal.aborted) return
    this.control = null
    this.current = failure ? this.failed(failure.error) : { state: 'missing', totalBytes: this.model.bytes }
    // A damaged file would arrive damaged again.
    if (failure && this.isWantedAgain && reasonOf(failure.error) !== 'damaged') this.start()
  }

  private async bring(signal: AbortSignal): Promise<void> {
    const { model, archive, workFolder, folder } = this
    await mkdir(workFolder, { recursive: true })
    if (existsSync(this.stoppedArchive)) await rename(this.stoppedArchive, archive)
    const { bavail, bsize } = await statfs(workFolder)
    if (bavail * bsize < this.neededBytes()) throw new FetchFailure('disk-full')
    await fetchArchive({
      url: `${this.options.address}${model.name}.tar.bz2`,
      file: archive,
      expected: model,
      proxies: await desktopProxies(),
      signal,
      onProgress: received => {
        if (!signal.aborted) this.current = { state: 'fetching', ...this.progress(received) }
      },
    })
    if (!signal.aborted) this.current = { state: 'unpacking', totalBytes: model.bytes }
    await unpackModel({ archive, workFolder: path.join(workFolder, model.name), folder, signal })
    await rm(archive)
  }

  private failed(error: unknown): SpeechModel {
    reportFailure(`the speech model ${this.model.name} could not be installed`, error)
    const reason = reasonOf(error)
    const neededBytes = reason === 'disk-full' ? this.neededBytes() : undefined
    return { state: 'failed', reason, neededBytes, ...this.progress() }
  }

  private neededBytes(): number {
    const { bytes } = this.model
    return Math.round(bytes - this.receivedBytes + bytes * UNPACKED_SIZE)
  }

  private get receivedBytes(): number {
    return sizeOf(this.archive) || sizeOf(this.stoppedArchive)
  }

  private progress(receivedBytes = this.receivedBytes) {
    return { receivedBytes, totalBytes: this.model.bytes }
  }
}

const sizeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.size ?? 0

function reasonOf(error: unknown): SpeechModelFailure {
  if (error instanceof FetchFailure) return error.reason
  const { code = '' } = error as NodeJS.ErrnoException
  return ['ENOSPC', 'EDQUOT'].includes(code) ? 'disk-full' : 'damaged'
}
