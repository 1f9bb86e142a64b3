import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { RuntimeProgram } from '../../test/support/runtime-program'
import { VirtualDesktop } from '../../test/support/virtual-desktop'
import { speakInTones, TONE_SAMPLE_RATE } from '../speech/tones'
import { readWav } from './capture/wav'

let desktop: VirtualDesktop
let program: RuntimeProgram
let userData: string

beforeAll(async () => {
  userData = await mkdtemp(path.join(tmpdir(), 'runtime-sound-'))
  desktop = await VirtualDesktop.start()
  program = await RuntimeProgram.start({ ...desktop.environment, NUV_USER_DATA_DIR: userData })
}, 30_000)

afterAll(async () => {
  await program.stop()
  await desktop.stop()
  await rm(userData, { recursive: true })
})

beforeEach(() => {
  program.events.length = 1
})

const microphone = { mode: 'both', audioDeviceId: 'default' }

test('lists microphones, and no speaker among them', async () => {
  const { body } = await program.ask('GET /devices')
  expect(body).toEqual([{ id: 'microphone', name: 'Microphone', isDefault: true }])
})

describe('a recording', () => {
  test('holds what was said, from its first to its last moment', async () => {
    const { body: session } = await program.ask('POST /sessions/start', microphone)
    await desktop.sound.speak({ samples: speakInTones('hello'), sampleRate: TONE_SAMPLE_RATE })
    const { body: levels } = await program.ask(`GET /sessions/${session.sessionId}/levels`)
    expect(Math.max(...levels.levels)).toBeGreaterThan(0.3)

    const { body } = await program.ask(`POST /sessions/${session.sessionId}/release-capture`)
    expect(body).toEqual({ captureStopped: true })
    await program.told('capture-stopped', { sid: session.sessionId })
    const recordings = path.join(userData, 'recordings')
    expect(await readdir(recordings)).toEqual([`${session.sessionId}.wav`])
    const { pcm } = await readWav(path.join(recordings, `${session.sessionId}.wav`))
    expect(pcm.length).toBeGreaterThan(1000)

    await program.ask(`POST /sessions/${session.sessionId}/cancel`)
    expect(await readdir(recordings)).toEqual([])
  })
})
