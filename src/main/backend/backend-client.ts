import { buildSettings } from '#shared/build-settings'
import { isDemoModeActive } from '../base/demo-state'
import { serviceOrigin } from '../base/service-origin'

const DEVELOPMENT_BACK_END = 'http://127.0.0.1:18080'
const TIMEOUT_MS = 30_000

export function apiBaseUrl(isPackaged: boolean): string {
  const usesProduction = isPackaged || process.env.NUV_FORCE_PROD_API === '1'
  return serviceOrigin(usesProduction ? buildSettings.apiOrigin : DEVELOPMENT_BACK_END)
}

export interface BackendRequest {
  method?: string
  headers?: Record<string, string>
  /** Body of the request, which is sent as JSON. */
  body?: unknown
  /** Replaces the usual timeout of 30 s, which also covers reading the response. */
  signal?: AbortSignal
}

/**
 * Sends single requests to the back end and returns the response, whatever its status. Throws only when the
 * network fails or the request is aborted.
 */
export class BackendClient {
  readonly #origin: string
  readonly #readDeviceId: () => Promise<string>

  constructor(origin: string, readDeviceId: () => Promise<string>) {
    this.#origin = origin
    this.#readDeviceId = readDeviceId
  }

  /** Id of this installation, as the back end knows it; "unknown" until it has one. */
  async deviceId(): Promise<string> {
    return (await this.#readDeviceId().catch(() => '')) || 'unknown'
  }

  postAuth(path: string, body: object, request: BackendRequest = {}): Promise<Response> {
    return this.#send(`/v1/auth${path}`, { ...request, method: 'POST', body })
  }

  async authorizedRequest(
    path: string,
    accessToken: string,
    request: BackendRequest = {},
  ): Promise<Response> {
    const headers = {
      Authorization: `Bearer ${accessToken}`,
      'X-Device-Id': await this.deviceId(),
      ...request.headers,
    }
    return this.#send(path, { ...request, headers })
  }

  async #send(path: string, { method, headers, body, signal }: BackendRequest): Promise<Response> {
    if (isDemoModeActive()) return demoModeResponse()
    try {
      return await fetch(new URL(path, this.#origin).href, {
        method,
        headers: body === undefined ? headers : { ...headers, 'Content-Type': 'application/json' },
        body: body === undefined ? undefined : JSON.stringify(body),
        signal: signal ?? AbortSignal.timeout(TIMEOUT_MS),
      })
    } catch (error) {
      // On Node 24, errors of `fetch` have no stack trace, from which the log tells where they occurred.
      if (error instanceof Error) Error.captureStackTrace(error)
      throw error
    }
  }
}

function demoModeResponse(): Response {
  return Response.json({ error: { code: 'demo_mode', message: 'Demo mode' } }, { status: 409 })
}
