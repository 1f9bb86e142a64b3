import { randomUUID } from 'node:crypto'
import { type Accounts, requireVerified } from '../accounts/accounts'
import type { Tokens } from '../accounts/tokens'
import type { Routes } from '../http/routes'
import type { BackendSettings } from '../settings'
import { CHANNEL_PATH, STREAM_PATH } from './speech-server'

const PING_SECONDS = 25
const RECONNECT_JITTER_MS = 1000

/**
 * The route that prepares a dictation: it returns the address of the speech stream, the sound format and a
 * token that is valid for a few minutes.
 */
export function sessionRoutes(
  accounts: Accounts,
  tokens: Tokens,
  settings: BackendSettings,
  address: () => string,
): Routes {
  const socketAddress = (path: string) => `${address().replace(/^http/, 'ws')}${path}`

  return {
    'POST /v1/realtime/session': accounts.authorised((_, { account, signIn }) => {
      requireVerified(account)
      const who = { account: account.id, signIn: signIn.id, session_id: randomUUID() }
      const { token } = tokens.issue({ kind: 'speech', ...who }, settings.speechTokenSeconds)
      const longest = settings.longestDictationSeconds
      const channel = settings.offersChannel && {
        channel: true,
        channel_url: socketAddress(CHANNEL_PATH),
        channel_ping_interval_sec: PING_SECONDS,
        channel_reconnect_jitter_ms: RECONNECT_JITTER_MS,
      }
      return {
        json: {
          session_token: token,
          ws_url: socketAddress(STREAM_PATH),
          expires_in: settings.speechTokenSeconds,
          audio: { codec: 'pcm_s16le', sample_rate: 16_000, channels: 1, frame_ms: 200 },
          ...(longest && { limits: { max_session_seconds: longest } }),
          protocol: {
            ready_event: true,
            opus_uplink: false,
            warm_claim_deadline_ms: settings.warmClaimSeconds * 1000,
            ...channel,
          },
        },
      }
    }),
  }
}
