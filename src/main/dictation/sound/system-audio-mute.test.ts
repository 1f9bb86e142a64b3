import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MuteReply, SystemAudioMuteRecord } from '#shared/runtime/requests'
import { MuteFile } from './mute-file'
import { SystemAudio } from './system-audio-mute'

const speaker: SystemAudioMuteRecord = { device_uid: 'speaker', method: 'mute', previous_volume: null }
const headset: SystemAudioMuteRecord = { device_uid: 'headset', method: 'volume', previous_volume: 0.4 }

let folder: string
let answer: MuteReply
/** Devices that are disconnected, so that they can't be unmuted. */
let missing: string[]
let restored: (string | null)[]
const runtime = {
  muteSystemAudio: async () => answer,
  async restoreSystemAudio({ device_uid }: SystemAudioMuteRecord) {
    if (missing.includes(device_uid!)) return 'device_missing'
    restored.push(device_uid)
    return 'restored'
  },
}
const systemAudio = (platform?: string) => new SystemAudio(runtime, new MuteFile(folder, platform))
const mute = async (audio: SystemAudio) => (await audio.prepareMute()).commit()
const file = () => path.join(folder, 'system-audio-mute.json')

beforeEach(async () => {
  vi.spyOn(console, 'info').mockReturnValue()
  folder = await mkdtemp(path.join(tmpdir(), 'nuvra-mute-'))
  answer = { result: 'muted', record: speaker }
  missing = []
  restored = []
})
afterEach(async () => {
  vi.restoreAllMocks()
  await rm(folder, { recursive: true })
})

test('releasing a mute twice unmutes once and deletes the file', async () => {
  const lease = await mute(systemAudio())
  expect(JSON.parse(await readFile(file(), 'utf8'))).toEqual({ record: speaker, at: expect.any(Number) })
  await Promise.all([lease.release(), lease.release()])
  expect(restored).toEqual(['speaker'])
  expect(await readdir(folder)).toEqual([])
})

test('only the latest prepared mute takes effect, and only once', async () => {
  const audio = systemAudio()
  const older = await audio.prepareMute()
  const newer = await audio.prepareMute()
  await expect(older.commit()).rejects.toThrow('superseded')
  await newer.commit()
  await expect(newer.commit()).rejects.toThrow('already consumed')
})

test('a headset that was disconnected is unmuted at a later start, once it is connected again', async () => {
  const audio = systemAudio()
  answer = { result: 'muted', record: headset }
  const first = await mute(audio)
  missing = ['headset']
  await first.release()

  answer = { result: 'muted', record: speaker }
  const second = await mute(audio)
  await second.release()
  expect(restored).toEqual(['speaker'])

  missing = []
  await systemAudio().recoverSystemAudioOnStartup()
  expect(restored).toEqual(['speaker', 'headset'])
  expect(await readdir(folder)).toEqual([])
})

test('if the runtime program crashes while it unmutes, the restarted program does it', async () => {
  const audio = systemAudio()
  const lease = await mute(audio)
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(runtime, 'restoreSystemAudio').mockRejectedValueOnce(new Error('socket hang up'))
  await lease.release()
  expect(restored).toEqual([])
  await audio.recoverSystemAudioOnStartup()
  expect(restored).toEqual(['speaker'])
})

test('speakers that are still muted from an earlier run are unmuted after the next dictation', async () => {
  await mute(systemAudio())
  answer = { result: 'not-muted' }
  const lease = await mute(systemAudio())
  await lease.release()
  expect(restored).toEqual(['speaker'])
})

test.each([
  ['macos', '{"savedVolume":60}', [null]],
  ['windows', '{"savedVolume":60}', []],
  ['macos', '{"savedVolume":0}', []],
  ['unknown', '{"record"', []],
])('a start on %s unmutes according to the file %s', async (platform, content, expected) => {
  await writeFile(file(), content)
  await systemAudio(platform).recoverSystemAudioOnStartup()
  expect(restored).toEqual(expected)
  expect(await readdir(folder)).toEqual([])
})
