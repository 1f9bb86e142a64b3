// What the application has muted and not yet given back, so that a start after a crash can.
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { type SystemAudioMuteRecord, systemAudioMuteRecordSchema } from '#shared/runtime/requests'
import { platformName } from '../../base/platform'

const muteFileSchema = z.object({
  record: systemAudioMuteRecordSchema,
  /** Of devices that were not there when their sound was to come back. */
  unrestored: z.array(systemAudioMuteRecordSchema).default([]).catch([]),
})

/** Written by early versions, for the one output that they knew. */
const savedVolumeSchema = z.object({ savedVolume: z.number().positive() })

export class MuteFile {
  readonly #path: string
  readonly #platform: string

  constructor(userDataFolder: string, platform: string = platformName()) {
    this.#path = path.join(userDataFolder, 'system-audio-mute.json')
    this.#platform = platform
  }

  /** The newest first. Null when there is no file. */
  async read(): Promise<SystemAudioMuteRecord[] | null> {
    const content = await readFile(this.#path, 'utf8').catch(() => null)
    return content === null ? null : this.#parse(content)
  }

  /** Nothing muted, no file. */
  async write([record, ...unrestored]: SystemAudioMuteRecord[]): Promise<void> {
    if (!record) return rm(this.#path, { force: true })
    await mkdir(path.dirname(this.#path), { recursive: true })
    const others = unrestored.length ? { unrestored } : {}
    await writeFile(this.#path, JSON.stringify({ record, at: Date.now(), ...others }))
  }

  #parse(content: string): SystemAudioMuteRecord[] {
    let stored: unknown
    try {
      stored = JSON.parse(content)
    } catch {
      return []
    }
    const current = muteFileSchema.safeParse(stored).data
    if (current) return [current.record, ...current.unrestored]
    const early = this.#platform === 'macos' ? savedVolumeSchema.safeParse(stored).data : undefined
    if (!early) return []
    return [{ device_uid: null, method: 'volume', previous_volume: Math.min(early.savedVolume, 100) / 100 }]
  }
}
