import { randomUUID } from 'node:crypto'
import { lookup } from 'node:dns/promises'
import { once } from 'node:events'
import { connect as connectTcp, type Socket } from 'node:net'
import { connect as connectTls, type TLSSocket } from 'node:tls'
import WebSocket from 'ws'
import type { ProbeWsConnectStages } from '#shared/dev/records'
import type { ParsedRequest } from '#shared/runtime/requests'
import { isOfSameUser } from '../../loopback/same-user'
import { messageOf } from '../diagnostics'

type Stage = 'dns' | 'tcp' | 'tls' | 'ws'

/**
 * Connects to the back end step by step, as a speech stream would. Reports when each step was done, and which
 * one failed.
 */
export async function probeConnection({
  mode,
  wsUrl,
  sessionToken,
  label,
  timeoutMs,
}: ParsedRequest<'POST /debug/probe-ws-connect'>) {
  const url = new URL(wsUrl)
  const isSecure = url.protocol === 'wss:' || url.protocol === 'https:'
  const port = Number(url.port) || (isSecure ? 443 : 80)
  const host = url.hostname.replace(/^\[|\]$/g, '')
  const signal = AbortSignal.timeout(timeoutMs)

  const stages: ProbeWsConnectStages = {
    probeStartedAt: Date.now(),
    dnsResolvedAt: null,
    tcpConnectedAt: null,
    tlsHandshakeDoneAt: null,
    wsUpgradeDoneAt: null,
  }
  let resolvedAddrs: string[] = []
  let remoteAddr: string | null = null
  let negotiated: string | null = null
  let socket: Socket | null = null
  let stage: Stage = 'dns'
  let error: { stage: Stage; message: string } | null = null
  try {
    resolvedAddrs = (await inTime(lookup(host, { all: true }), signal)).map(found => found.address)
    stages.dnsResolvedAt = Date.now()

    stage = 'tcp'
    socket = connectTcp({ host: resolvedAddrs[0]!, port })
    await once(socket, 'connect', { signal })
    stages.tcpConnectedAt = Date.now()
    remoteAddr = socket.remoteAddress ?? null
    if (remoteAddr === '127.0.0.1' && !(await isOfSameUser(socket, timeoutMs)))
      throw new Error(`Port ${port} belongs to another user`)

    if (isSecure) {
      stage = 'tls'
      const secure: TLSSocket = connectTls({ socket, servername: host, ALPNProtocols: ['http/1.1'] })
      socket = secure
      await once(secure, 'secureConnect', { signal })
      stages.tlsHandshakeDoneAt = Date.now()
      negotiated = secure.getProtocol()
    }

    if (mode === 'ws-upgrade') {
      stage = 'ws'
      const connected = socket
      const headers = sessionToken ? { Authorization: `Bearer ${sessionToken}` } : {}
      const webSocket = new WebSocket(wsUrl, { headers, createConnection: () => connected })
      // Ignores the further error that the WebSocket emits when the connection is destroyed below.
      webSocket.on('error', () => {})
      await once(webSocket, 'open', { signal })
      stages.wsUpgradeDoneAt = Date.now()
      webSocket.close()
    }
  } catch (cause) {
    error = { stage, message: signal.aborted ? `No answer within ${timeoutMs} ms` : messageOf(cause) }
  } finally {
    socket?.on('error', () => {}).destroy()
  }
  return {
    probeId: randomUUID(),
    mode,
    label: label ?? null,
    wsUrl,
    ok: error === null,
    error,
    stages: { ...stages, probeDoneAt: Date.now() },
    network: {
      resolvedAddrs,
      remoteAddr,
      host,
      port,
      scheme: url.protocol.slice(0, -1),
      tlsNegotiatedProtocol: negotiated,
      tlsDetectionMethod: isSecure ? 'handshake' : null,
    },
  }
}

function inTime<T>(task: Promise<T>, signal: AbortSignal): Promise<T> {
  return Promise.race([task, once(signal, 'abort').then(() => Promise.reject(signal.reason))])
}
