// Stores which audio devices are muted for a dictation, so that the next start can unmute them after a crash.
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { type SystemAudioMuteRecord, systemAudioMuteRecordSchema } from '#shared/runtime/requests'
import { platformName } from '../../base/platform'

const muteFileSchema = z.object({
  record: systemAudioMuteRecordSchema,
  /** Devices that earlier dictations have left muted, for example because they were disconnected. */
  unrestored: z.array(systemAudioMuteRecordSchema).default([]).catch([]),
})

/** The format of early versions, which muted only one device. */
const savedVolumeSchema = z.object({ savedVolume: z.number().positive() })

export class MuteFile {
  readonly #path: string
  readonly #platform: string

  constructor(userDataFolder: string, platform: string = platformName()) {
    this.#path = path.join(userDataFolder, 'system-audio-mute.json')
    this.#platform = platform
  }

  /** The muted devices, the latest first. `null` when the file is missing or can't be read. */
  async read(): Promise<SystemAudioMuteRecord[] | null> {
    const content = await readFile(this.#path, 'utf8').catch(() => null)
    return content === null ? null : this.#parse(content)
  }

  /** Stores the muted devices. Deletes the file when there are none. */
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
