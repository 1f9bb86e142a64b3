import { expect, test } from 'vitest'
import { classifyCaptureStartError } from './start-errors'

test.each([
  ['运行时请求失败 /sessions/start: phone_busy', 'phone_busy'],
  ['运行时请求失败 /sessions/start: The microphone capture is already active', 'mic_busy'],
  ['运行时请求失败 /sessions/start: device preparation timed out', 'mic_switching'],
  ['运行时请求失败 /sessions/start: There is no default input device', 'mic_not_found'],
  ['运行时请求失败 /sessions/start: audio device control failed: no server', 'sound_server_unavailable'],
  ['运行时请求失败 /sessions/start: cannot build the audio stream', 'mic_unavailable'],
  ['运行时请求失败 /sessions/start: Input callback failed', 'mic_unavailable'],
  ['运行时请求失败 /sessions/start (HTTP 500)', 'capture_start_failed'],
  ['There is no default input device', null],
])('“%s” has the code %s', (failure, code) => expect(classifyCaptureStartError(failure)).toBe(code))
