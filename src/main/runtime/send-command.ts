import { request } from 'node:http'
import { text } from 'node:stream/consumers'
import type { RuntimeAnswer, RuntimeCommand } from './program'

/**
 * Sends a request to the runtime program. `fetch` can't be used: it gives up after five minutes without a
 * response, and a long dictation may take longer.
 */
export function sendCommand(
  { port, token }: { port: number; token: string },
  { method, path, body, timeout }: RuntimeCommand,
): Promise<RuntimeAnswer> {
  const signal = timeout === null ? undefined : AbortSignal.timeout(timeout)
  return new Promise((resolve, reject) => {
    const fail = (error: unknown) => reject(signal?.aborted ? signal.reason : error)
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` }
    request({ host: '127.0.0.1', port, method, path, headers, signal }, response => {
      text(response).then(answer => resolve({ status: response.statusCode ?? 0, body: answer }), fail)
    })
      .on('error', fail)
      .end(body && JSON.stringify(body))
  })
}
