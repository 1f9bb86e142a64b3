import { type Backend, type BackendOptions, startBackend } from '../server'
import type { BackendSettings } from '../settings'
import type { Fault } from './test-switches'
import { toneRecogniser } from './tone-recogniser'

/** A response with its status, headers and body, which is parsed if it is JSON. */
// biome-ignore lint/suspicious/noExplicitAny: tests read the fields that they expect.
export type Answer = { status: number; headers: Headers; body: any }

type Tokens = { access_token: string; refresh_token: string }

export const PASSWORD = 'correct horse'

const onlyTones = { for: () => toneRecogniser, close() {} }

export async function startTestBackend(options: Partial<BackendOptions> = {}) {
  const backend = await startBackend({ port: 0, test: true, recognisers: onlyTones, ...options })
  const tell = async (path: string, body?: object) => {
    const answer = await call(backend, 'POST', `/__test/${path}`, body)
    if (answer.status !== 200) throw new Error(answer.body.error.message)
  }
  return {
    ...backend,
    set: (settings: Partial<BackendSettings>) => tell('settings', settings),
    fail: (fault: Partial<Fault>) => tell('faults', fault),
    /**
     * Restores the default settings of the test back end, and replaces all faults that it simulates. A single
     * request does both, so that no other request gets through in between.
     */
    reset: (...faults: Partial<Fault>[]) => tell('reset', faults),
  }
}

export async function call(
  { url }: Pick<Backend, 'url'>,
  method: string,
  path: string,
  body?: unknown,
  headers: Record<string, string> = {},
): Promise<Answer> {
  const response = await fetch(url + path, {
    method,
    headers: { ...headers, ...(body === undefined ? {} : { 'content-type': 'application/json' }) },
    body: body === undefined ? undefined : JSON.stringify(body),
  })
  const text = await response.text()
  const isJson = response.headers.get('content-type')?.startsWith('application/json')
  return {
    status: response.status,
    headers: response.headers,
    body: isJson && text ? JSON.parse(text) : text,
  }
}

/** Returns the token that the page of the safety check would post. */
export async function passSafetyCheck(backend: Pick<Backend, 'url'>, action: string): Promise<string> {
  const { body } = await call(backend, 'GET', `/recaptcha?action=${action}`)
  return /"token":"([^"]+)"/.exec(body)?.[1] ?? ''
}

/** A user with an account, signed in on one device. */
export class TestUser {
  tokens: Tokens = { access_token: '', refresh_token: '' }

  constructor(
    private readonly backend: Pick<Backend, 'url'>,
    readonly email: string,
    private readonly device = 'laptop',
  ) {}

  static async register(backend: Pick<Backend, 'url'>, email: string, device?: string): Promise<TestUser> {
    const user = new TestUser(backend, email, device)
    await user.enter('register')
    return user
  }

  async enter(how: 'register' | 'login', more: object = {}): Promise<Answer> {
    const body = { email: this.email, password: PASSWORD, platform: 'linux', app_version: '1.0.0', ...more }
    const answer = await call(this.backend, 'POST', `/v1/auth/${how}`, body, { 'x-device-id': this.device })
    if (answer.body.access_token) this.tokens = answer.body
    return answer
  }

  async refresh(refresh_token = this.tokens.refresh_token): Promise<Answer> {
    const answer = await call(this.backend, 'POST', '/v1/auth/refresh', { refresh_token })
    if (answer.status === 200) this.tokens = answer.body
    return answer
  }

  /** Sends a request and returns the response unread. */
  fetch(path: string, { method = 'GET', body }: { method?: string; body?: unknown } = {}): Promise<Response> {
    return fetch(this.backend.url + path, {
      method,
      headers: {
        authorization: `Bearer ${this.tokens.access_token}`,
        'x-device-id': this.device,
        'content-type': 'application/json',
      },
      body: JSON.stringify(body),
    })
  }

  call(method: string, path: string, body?: unknown, headers: Record<string, string> = {}): Promise<Answer> {
    return call(this.backend, method, path, body, {
      authorization: `Bearer ${this.tokens.access_token}`,
      'x-device-id': this.device,
      ...headers,
    })
  }
}
