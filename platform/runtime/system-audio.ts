import type { ParsedRequest } from '#shared/runtime/requests'
import { control, describeServer, FULL_VOLUME, listSinks, type Sink } from './capture/sound-server'
import { messageOf } from './diagnostics'

type MuteRecord = ParsedRequest<'POST /system-audio/restore'>['record']

export type MuteReply =
  | { result: 'muted'; record: MuteRecord }
  | { result: 'already_muted' }
  | { result: 'unsupported'; reason: string }

export type RestoreResult = 'restored' | 'user_changed' | 'device_missing'

/** Mutes and unmutes the computer's speaker. A speaker that was muted before stays as it is. */
export class SystemAudio {
  #muting: Promise<MuteReply> | null = null
  /** The speaker that this program has muted and not unmuted yet. */
  #muted: MuteRecord | null = null

  async mute(): Promise<MuteReply> {
    this.#muting = muteSpeaker()
    const reply = await this.#muting
    if (reply.result === 'muted') this.#muted = reply.record
    return reply
  }

  /**
   * Unmutes the speaker, also one that an earlier run of the program has muted. Does nothing when the user
   * has unmuted it since.
   */
  async restore(record: MuteRecord): Promise<RestoreResult> {
    const result = await restoreSpeaker(record)
    if (this.#muted?.device_uid === record.device_uid) this.#muted = null
    return result
  }

  /** Unmutes the speaker before the program exits. A main process that was killed can't request that. */
  async close(): Promise<void> {
    await this.#muting
    if (this.#muted) await this.restore(this.#muted)
  }
}

async function muteSpeaker(): Promise<MuteReply> {
  try {
    const speaker = await findSpeaker(null)
    if (!speaker) return { result: 'unsupported', reason: 'no output device' }
    if (speaker.mute) return { result: 'already_muted' }
    await control('set-sink-mute', speaker.name, '1')
    const record: MuteRecord = {
      device_uid: speaker.name,
      method: 'mute',
      previous_volume: volumeOf(speaker),
    }
    return { result: 'muted', record }
  } catch (error) {
    return { result: 'unsupported', reason: messageOf(error) }
  }
}

async function restoreSpeaker(record: MuteRecord): Promise<RestoreResult> {
  const speaker = await findSpeaker(record.device_uid)
  if (!speaker) return 'device_missing'
  if (record.method === 'mute') {
    if (!speaker.mute) return 'user_changed'
    await control('set-sink-mute', speaker.name, '0')
    return 'restored'
  }
  if (volumeOf(speaker) > 0) return 'user_changed'
  await control(
    'set-sink-volume',
    speaker.name,
    String(Math.round((record.previous_volume ?? 1) * FULL_VOLUME)),
  )
  return 'restored'
}

async function findSpeaker(name: string | null): Promise<Sink | undefined> {
  const [sinks, wanted] = await Promise.all([
    listSinks(),
    name ?? describeServer().then(server => server.default_sink_name),
  ])
  return sinks.find(sink => sink.name === wanted)
}

function volumeOf(sink: Sink): number {
  return Math.max(0, ...Object.values(sink.volume).map(channel => channel.value)) / FULL_VOLUME
}
