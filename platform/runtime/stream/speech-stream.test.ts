import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { RuntimeEvent } from '#shared/runtime/events'
import type { UpFrame } from '../../speech/protocol'
import { BYTES_PER_SAMPLE, SAMPLE_RATE } from '../capture/wav'
import { failureOfStream } from '../session/stream-failure'
import { SoundQueue } from './sound-queue'
import type { PipeListener, SpeechPipe } from './speech-pipe'
import { SpeechStream } from './speech-stream'

/** A connection on which the test plays the back end. */
class PlayedPipe implements SpeechPipe {
  connectedAt = 1_000
  sent: (UpFrame | number)[] = []
  isClosed = false
  backEnd!: PipeListener

  listen(listener: PipeListener) {
    this.backEnd = listener
  }
  send(frame: UpFrame) {
    this.sent.push(frame)
  }
  sendSound(pcm: Buffer) {
    this.sent.push(pcm.length)
  }
  close() {
    this.isClosed = true
  }
}

const start = { type: 'start', language: 'en', sampleRate: 16_000, channels: 1, frameMs: 100 } as const
const stop = { type: 'stop', outputMode: 'structure' } as const
const FRAME_BYTES = 3_200

let pipe: PlayedPipe
let sound: SoundQueue
let events: RuntimeEvent[]
let stream: SpeechStream

function open(serverReadyEvent = true) {
  stream = new SpeechStream({
    sessionId: 's',
    pipe,
    start,
    serverReadyEvent,
    sound,
    emit: event => events.push(event),
  })
}

function speak(bytes: number) {
  sound.push(Buffer.alloc(bytes))
  stream?.sendSound()
}

const told = () => events.map(({ event }) => event)

beforeEach(() => {
  vi.useFakeTimers()
  pipe = new PlayedPipe()
  sound = new SoundQueue()
  events = []
})
afterEach(() => vi.useRealTimers())

describe('sound', () => {
  test('that was recorded before the stream opened goes first, as soon as the back end has started', () => {
    sound.push(Buffer.alloc(FRAME_BYTES * 2 + 100))
    open()
    speak(50)
    expect(pipe.sent).toEqual([start])
    pipe.backEnd.frame({ type: 'started', backend_session_id: 'b' })
    pipe.backEnd.frame({ type: 'ready' })
    expect(pipe.sent).toEqual([start, FRAME_BYTES, FRAME_BYTES])
    expect(told()).toEqual(['asr-session-started', 'first-frame-sent', 'asr-ready'])
    speak(FRAME_BYTES)
    expect(pipe.sent.at(-1)).toBe(FRAME_BYTES)
  })

  test('is sent completely before the stop frame, even when the user stops before the connection is ready', () => {
    sound.push(Buffer.alloc(FRAME_BYTES + 10))
    open(false)
    stream.stop(stop)
    expect(pipe.sent).toEqual([start])
    pipe.backEnd.frame({ type: 'started', backend_session_id: 'b' })
    expect(pipe.sent).toEqual([start, FRAME_BYTES, 10, stop])
    expect(told()).toEqual(['asr-session-started', 'first-frame-sent', 'stop-sent', 'asr-ready'])
  })
})

test('the queue drops sound that is older than a minute when no stream takes it', () => {
  const second = SAMPLE_RATE * BYTES_PER_SAMPLE
  for (let count = 0; count < 61; count++) sound.push(Buffer.alloc(second, count))
  expect(sound.droppedSamples).toBe(SAMPLE_RATE)
  expect(sound.takeRest()).toHaveLength(60 * second)
})

test('the visible text is the committed text with the newest partial after it', () => {
  open()
  pipe.backEnd.frame({ type: 'partial', text: 'Hel' })
  pipe.backEnd.frame({ type: 'final', text: 'Hello. ' })
  pipe.backEnd.frame({ type: 'partial', text: 'Wor' })
  expect(stream.visibleText).toBe('Hello. Wor')
  expect(events.at(-1)).toEqual({
    event: 'asr-visible',
    sid: 's',
    visible_text: 'Hello. Wor',
    partial_text: 'Wor',
    committed_text: 'Hello. ',
  })
})

describe('after the stop', () => {
  const normal = { code: 1000, reason: '' }
  const torn = { code: 1006, reason: 'connection_lost' }
  const polished = { type: 'polish-done', full_text: 'A.', model: 'm', output_mode: 'structure' } as const

  test.each([
    ['polished text is a result, however the connection ends', ['asr-done', 'polish-done'], torn, null],
    ['a failed polish is a result: the transcript stands', ['asr-done', 'polish-error'], normal, null],
    ['a whole transcript is a result without a polish', ['asr-done'], normal, null],
    ['a torn connection is a failure that can be recovered', ['asr-done'], torn, 'connection_lost'],
    ['a service that breaks is a failure', [], { code: 1011, reason: 'Oh.' }, 'server_error'],
    [
      'a refusal keeps its code',
      [],
      { code: 4403, reason: 'Go.', error_code: 'device_revoked' },
      'device_revoked',
    ],
  ])('%s', async (_, frames, end, code) => {
    open()
    stream.stop(stop)
    for (const type of frames) {
      if (type === 'asr-done') pipe.backEnd.frame({ type })
      if (type === 'polish-done') pipe.backEnd.frame({ ...polished, prompt_version: 1 })
      if (type === 'polish-error') pipe.backEnd.frame({ type, message: 'No.', code: 'upstream_error' })
    }
    pipe.backEnd.ended(end)
    expect(failureOfStream(await stream.result)?.code ?? null).toBe(code)
  })

  test('the stream fails when the back end sends nothing for 30 seconds', async () => {
    open()
    stream.stop(stop)
    vi.advanceTimersByTime(29_000)
    pipe.backEnd.frame({ type: 'asr-done' })
    vi.advanceTimersByTime(29_000)
    expect(stream.isOver).toBe(false)
    vi.advanceTimersByTime(1_000)
    expect(pipe.isClosed).toBe(true)
    expect(failureOfStream(await stream.result)?.code).toBe('timeout')
  })
})
