import { setTimeout as delay } from 'node:timers/promises'
import type { Emit } from '#shared/runtime/events'
import type { ParsedRequest } from '#shared/runtime/requests'
import { BYTES_PER_SAMPLE, readWav, SAMPLE_RATE, type WavSound } from '../capture/wav'
import { RuntimeFailure } from '../failure'
import { SocketPipe } from '../stream/socket-pipe'
import { SoundQueue } from '../stream/sound-queue'
import { SpeechStream } from '../stream/speech-stream'
import { startFrameOf } from '../stream/start-frame'
import type { WarmStreams } from '../stream/warm-streams'

type ReplayRequest = ParsedRequest<'POST /debug/replay-asr'>

const CHUNK_MS = 20

/**
 * Sends a recording through a speech stream, at the speed of speech or faster. Returns the text and the
 * timings.
 */
export async function replayRecording(request: ReplayRequest, warm: WarmStreams, emit: Emit) {
  const replayRequestReceivedAt = Date.now()
  const recording = await readWav(request.filePath)
  if (recording.sampleRate !== SAMPLE_RATE || recording.channels !== 1) {
    throw new RuntimeFailure(
      'unsupported_recording',
      'Only 16 kHz recordings with one channel can be replayed',
    )
  }
  const replayAudioLoadedAt = Date.now()
  const sound = request.pace === 'fast' ? new SoundQueue(Number.POSITIVE_INFINITY) : new SoundQueue()
  let stream: SpeechStream | null = null
  const playing = play(recording, request, pcm => {
    sound.push(pcm)
    stream?.sendSound()
  })

  await delay(request.readyDelayMs)
  const wsConnectStartedAt = Date.now()
  const adopted = request.warmHandleId ? warm.claim(request.warmHandleId) : null
  const seen = { stopSent: false, asrDone: false }
  stream = new SpeechStream({
    sessionId: request.sessionId,
    pipe: adopted ?? new SocketPipe(request.wsUrl, request.sessionToken),
    start: startFrameOf({
      ...request,
      sampleRate: request.targetSampleRate,
      channels: request.targetChannels,
    }),
    serverReadyEvent: request.serverReadyEvent,
    sound,
    emit: event => {
      if (event.event === 'stop-sent') seen.stopSent = true
      if (event.event === 'asr-done') seen.asrDone = true
      emit(event)
    },
  })

  const generated = await playing
  const { outputMode, language, punctuationMode } = request
  stream.stop({ type: 'stop', outputMode, language, punctuationMode })
  const { end, segments, polished, polishError } = await stream.result
  emit({ event: 'ws-close', sid: request.sessionId, ...end })

  const finalText = polished ?? segments.join('')
  const inputSamples = recording.pcm.length / BYTES_PER_SAMPLE
  return {
    sessionId: request.sessionId,
    elapsedMs: Date.now() - replayRequestReceivedAt,
    finalText,
    chars: [...finalText].length,
    closeCode: end.code,
    closeReason: end.reason,
    stopSent: seen.stopSent,
    asrDoneSeen: seen.asrDone,
    polishTerminalSeen: polished !== null || polishError !== null,
    error: polishError?.code ?? end.error_code ?? null,
    inputSamples,
    inputDurationMs: Math.round((inputSamples / SAMPLE_RATE) * 1_000),
    sourceSampleRate: recording.sampleRate,
    sourceChannels: recording.channels,
    tailSilenceMs: request.tailSilenceMs,
    audioSamplesGenerated: generated,
    audioSamplesOverflowed: sound.droppedSamples,
    audioSamplesSent: stream.sentSamples,
    audioWireBytesSent: stream.sentSamples * BYTES_PER_SAMPLE,
    uplinkCodec: 'pcm_s16le',
    replayRequestReceivedAt,
    replayAudioLoadedAt,
    wsConnectStartedAt,
    warmAdopted: adopted !== null,
  }
}

/** Delivers the recording and the silence after it, piece by piece. Resolves to the number of samples. */
async function play(
  { pcm }: WavSound,
  { pace, speakAtMs, tailSilenceMs }: ReplayRequest,
  deliver: (pcm: Buffer) => void,
): Promise<number> {
  await delay(speakAtMs)
  const tail = Buffer.alloc(bytesFor(tailSilenceMs))
  const whole = Buffer.concat([pcm, tail])
  const startedAt = performance.now()
  for (let at = 0; at < whole.length; at += bytesFor(CHUNK_MS)) {
    deliver(whole.subarray(at, at + bytesFor(CHUNK_MS)))
    const ahead = (at / bytesFor(CHUNK_MS)) * CHUNK_MS - (performance.now() - startedAt)
    if (pace === 'realtime' && ahead > 0) await delay(ahead)
  }
  return whole.length / BYTES_PER_SAMPLE
}

function bytesFor(milliseconds: number): number {
  return Math.floor((milliseconds * SAMPLE_RATE) / 1_000) * BYTES_PER_SAMPLE
}
