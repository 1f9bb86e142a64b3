import { expect, test } from 'vitest'
import type { ReplayReply, ReplayRequest } from '#shared/runtime/requests'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { realtimeAsrSessionSchema } from './realtime-session'
import { transcribeRecording } from './transcribe-recording'

const session = realtimeAsrSessionSchema.parse({
  session_token: 'token',
  ws_url: 'ws://127.0.0.1',
  expires_in: 60,
  audio: { codec: 'pcm_s16le', sample_rate: 16_000, channels: 1, frame_ms: 200 },
})

function understand(replay: (request: ReplayRequest) => Partial<ReplayReply>): Promise<string> {
  return transcribeRecording(
    {
      runtime: { replayAsr: async (request: ReplayRequest) => replay(request) as ReplayReply } as never,
      settings: { read: async () => ({ ...DEFAULT_SETTINGS, punctuationMode: 'none' }) },
      createAsrSession: async () => session,
    },
    { sessionId: 'spoken', filePath: 'spoken.wav', language: 'zh' },
  )
}

test('a recording is transcribed with the punctuation mode of the settings', async () => {
  const text = understand(({ punctuationMode }) => ({ finalText: punctuationMode ?? '', asrDoneSeen: true }))
  expect(await text).toBe('none')
})

test.each(['', 'We meet'])('a connection that breaks after “%s” is an error', async finalText => {
  const broken = { finalText, asrDoneSeen: false, error: null, closeReason: 'connection_lost' }
  await expect(understand(() => broken)).rejects.toThrow('connection_lost')
})

test('an unreadable recording counts as silent, so that it is not tried again', async () => {
  const text = understand(() => {
    throw new Error('运行时请求失败 /debug/replay-asr: {"code":"unsupported_recording"}')
  })
  expect(await text).toBe('')
})
