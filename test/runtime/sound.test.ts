import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { readWav } from '../../platform/runtime/capture/wav'
import { speakInTones, TONE_SAMPLE_RATE, ToneListener } from '../../platform/speech/tones'
import { VirtualDesktop } from '../../platform/virtual-desktop/virtual-desktop'
import { RuntimeProgram } from '../support/runtime-program'

let desktop: VirtualDesktop
let program: RuntimeProgram
let userData: string
let recordings: string

beforeAll(async () => {
  userData = await mkdtemp(path.join(tmpdir(), 'runtime-sound-'))
  recordings = path.join(userData, 'recordings')
  desktop = await VirtualDesktop.start()
  program = await RuntimeProgram.start({
    ...desktop.environment,
    LANGUAGE: 'de',
    NUV_USER_DATA_DIR: userData,
    NUV_RUNTIME_CONTROL_SOCKET: path.join(userData, 'control'),
  })
})

afterAll(async () => {
  await program.stop()
  await desktop.stop()
  await rm(userData, { recursive: true })
})

beforeEach(() => program.forgetEvents())

const microphone = { mode: 'both', audioDeviceId: 'default' }

/** Plugs in a second microphone. Resolves to a function that unplugs it. */
async function plugIn(name: string, description = name): Promise<() => Promise<string>> {
  const device = [`source_name=${name}`, `description='${description}'`]
  const id = await desktop.run('pactl', 'load-module', 'module-null-source', ...device)
  return () => desktop.run('pactl', 'unload-module', id)
}

async function heardIn(sessionId: string): Promise<string> {
  const { pcm } = await readWav(path.join(recordings, `${sessionId}.wav`))
  return new ToneListener().hear(new Int16Array(new Uint8Array(pcm).buffer))
}

test('microphones are listed by name in any language, without speakers, and changes are reported', async () => {
  const own = { id: 'microphone', name: 'Microphone', isDefault: true }
  expect((await program.ask('GET /devices')).body).toEqual([own])
  const pullOut = await plugIn('headset', '耳机 “Grün”')
  await program.told('audio-devices-changed')
  expect((await program.ask('GET /devices')).body).toContainEqual({
    id: 'headset',
    name: '耳机 “Grün”',
    isDefault: false,
  })
  program.forgetEvents()
  await pullOut()
  await program.told('audio-devices-changed')
  expect((await program.ask('GET /devices')).body).toEqual([own])
})

describe('a recording', () => {
  test('contains what was said, and is deleted when it is cancelled', async () => {
    const { body: session } = await program.ask('POST /sessions/start', microphone)
    const loudness = async () => {
      const { body } = await program.ask(`GET /sessions/${session.sessionId}/levels`)
      return Math.max(...body.levels)
    }
    await Promise.all([
      desktop.sound.speak({ samples: speakInTones('hello'), sampleRate: TONE_SAMPLE_RATE }),
      expect.poll(loudness).toBeGreaterThan(0.3),
    ])

    const released = await program.ask(`POST /sessions/${session.sessionId}/release-capture`)
    expect(released.body).toEqual({ captureStopped: true })
    await program.told('capture-stopped', { sid: session.sessionId })
    expect(await readdir(recordings)).toEqual([`${session.sessionId}.wav`])
    expect(await heardIn(session.sessionId)).toBe('hello')

    await program.ask(`POST /sessions/${session.sessionId}/cancel`)
    expect(await readdir(recordings)).toEqual([])
  })

  test('continues with another microphone when its own is unplugged', async () => {
    const pullOut = await plugIn('headset')
    await program.told('audio-devices-changed')
    const { body: session } = await program.ask('POST /sessions/start', {
      ...microphone,
      audioDeviceId: 'headset',
    })
    program.forgetEvents()
    await pullOut()
    await program.told('audio-devices-changed')
    await desktop.sound.speak({ samples: speakInTones('still here'), sampleRate: TONE_SAMPLE_RATE })
    await program.ask(`POST /sessions/${session.sessionId}/release-capture`)
    expect(await heardIn(session.sessionId)).toBe('still here')
    await program.ask(`POST /sessions/${session.sessionId}/cancel`)
  })

  test('ends with a reason when no microphone is left, and keeps what was said', async () => {
    const { body: session } = await program.ask('POST /sessions/start', microphone)
    await desktop.sound.speak({ samples: speakInTones('until now'), sampleRate: TONE_SAMPLE_RATE })
    await desktop.run('pactl', 'unload-module', 'module-remap-source')
    await program.told('session-streaming-ended', { sessionId: session.sessionId, reason: 'mic_not_found' })
    await program.told('capture-stopped', { sid: session.sessionId })
    const { body: refusal } = await program.ask('POST /sessions/start', microphone)
    expect(refusal.message).toContain('no default input device')

    await program.ask(`POST /sessions/${session.sessionId}/release-capture`)
    expect(await heardIn(session.sessionId)).toBe('until now')
    await program.ask(`POST /sessions/${session.sessionId}/cancel`)

    program.forgetEvents()
    await desktop.run(
      'pactl',
      'load-module',
      'module-remap-source',
      'source_name=microphone',
      'master=mouth.monitor',
    )
    await program.told('audio-devices-changed')
  })

  test('ends in the same way when a test simulates that its microphone is gone', async () => {
    const { body: session } = await program.ask('POST /sessions/start', microphone)
    await program.order('unplug', { device: 'microphone' })
    await program.told('session-streaming-ended', { sessionId: session.sessionId, reason: 'mic_not_found' })
    await program.ask(`POST /sessions/${session.sessionId}/cancel`)
    await program.order('plug', { device: 'microphone' })
    expect((await program.ask('GET /devices')).body).toHaveLength(1)
  })

  test.each([
    ['an unknown microphone', { ...microphone, audioDeviceId: 'gone' }, 'is not available'],
    ['a phone that is not there', { ...microphone, audioDeviceId: 'phone:1' }, 'phone_unavailable'],
  ])('is refused from %s', async (_, request, words) => {
    const { status, body } = await program.ask('POST /sessions/start', request)
    expect(status).toBeGreaterThanOrEqual(400)
    expect(JSON.stringify(body)).toContain(words)
  })

  test('is refused while another one runs', async () => {
    const { body: session } = await program.ask('POST /sessions/start', microphone)
    const { body: failure } = await program.ask('POST /sessions/start', microphone)
    expect(failure.message).toContain('microphone capture is already active')
    await program.ask(`POST /sessions/${session.sessionId}/cancel`)
  })
})

test('a recording is complete even when the main process exits in the middle of it', async () => {
  const other = await RuntimeProgram.start({ ...desktop.environment, NUV_USER_DATA_DIR: userData })
  const { body: session } = await other.ask('POST /sessions/start', microphone)
  await desktop.sound.speak({ samples: speakInTones('good bye'), sampleRate: TONE_SAMPLE_RATE })
  await other.stop()
  expect(await heardIn(session.sessionId)).toBe('good bye')
})

describe('the speaker', () => {
  const isMuted = async () => (await desktop.run('pactl', 'get-sink-mute', 'speaker')) === 'Mute: yes'

  test('is muted, and switched on again by the record that the muting returned', async () => {
    const { body: muted } = await program.ask('POST /system-audio/mute', {})
    expect(muted).toEqual({
      result: 'muted',
      record: { device_uid: 'speaker', method: 'mute', previous_volume: 1 },
    })
    expect(await isMuted()).toBe(true)
    expect((await program.ask('POST /system-audio/mute', {})).body.result).toBe('already_muted')
    expect((await program.ask('POST /system-audio/restore', muted)).body).toEqual({ result: 'restored' })
    expect(await isMuted()).toBe(false)
  })

  test('stays as the user has set it in the meantime', async () => {
    const { body: muted } = await program.ask('POST /system-audio/mute', {})
    await desktop.run('pactl', 'set-sink-mute', 'speaker', '0')
    expect((await program.ask('POST /system-audio/restore', muted)).body).toEqual({ result: 'user_changed' })
    const gone = { record: { ...muted.record, device_uid: 'gone' } }
    expect((await program.ask('POST /system-audio/restore', gone)).body).toEqual({ result: 'device_missing' })
  })

  test.each([
    ['the main process leaves', (other: RuntimeProgram) => other.stop()],
    ['the session ends', (other: RuntimeProgram) => other.process.kill('SIGHUP')],
  ])('is switched on again when %s without restoring it', async (_, end) => {
    const other = await RuntimeProgram.start({ ...desktop.environment, NUV_USER_DATA_DIR: userData })
    await other.ask('POST /system-audio/mute', {})
    expect(await isMuted()).toBe(true)
    await end(other)
    await other.exited()
    expect(await isMuted()).toBe(false)
  })
})
