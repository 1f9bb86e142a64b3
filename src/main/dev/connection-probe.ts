import { type ProbeWsConnectReply, probeWsConnectRequestSchema } from '#shared/dev/records'
import type { AuthStore } from '../backend/auth-store'
import { apiBaseUrl } from '../backend/backend-client'
import { mt } from '../base/language'
import type { RealtimeAsrSession } from '../dictation/backend/realtime-session'
import type { RuntimeClient } from '../runtime/client'

const TIMEOUT_MS = 10_000

export interface ConnectionProbeServices {
  isPackaged: boolean
  runtime: Pick<RuntimeClient, 'probeWsConnect'>
  signIn: Pick<AuthStore, 'read'>
  createAsrSession(): Promise<RealtimeAsrSession>
}

/**
 * Connects to the speech service like a dictation, or in the mode `tls-only` without the WebSocket. Returns
 * when each step was done.
 */
export async function probeConnection(
  { isPackaged, runtime, signIn, createAsrSession }: ConnectionProbeServices,
  request: unknown,
): Promise<ProbeWsConnectReply> {
  if (isPackaged) throw new Error('debug probe is disabled in packaged builds')
  const { data, error } = probeWsConnectRequestSchema.safeParse(request)
  if (!data) throw new Error(`invalid probe request: ${error.message}`)
  const { mode, label, timeoutMs = TIMEOUT_MS } = data
  const line = `[nuv][probe] mode=${mode} label=${label ?? '(none)'}`
  if (mode === 'tls-only') {
    console.info(line)
    return runtime.probeWsConnect({ mode, wsUrl: speechStreamUrl(), label, timeoutMs })
  }
  if (!(await signIn.read()).accessToken) throw new Error(mt('请先登录'))
  const { ws_url: wsUrl, session_token: sessionToken } = await createAsrSession()
  console.info(`${line} minted-ws-url=${wsUrl}`)
  return runtime.probeWsConnect({ mode, wsUrl, sessionToken, label, timeoutMs })
}

/** Returns the default address of the speech stream. Dictations get theirs from the back end. */
function speechStreamUrl(): string {
  return `${apiBaseUrl(false).replace(/^http/, 'ws')}/v1/asr/stream`
}
