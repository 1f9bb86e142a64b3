/*
 * Checks what createAgentFetch does on top of a real AuthorizedClient and BackendClient, with the
 * token store, the refresher, the host and the global fetch replaced by fakes. The store reads the
 * shared `auth` object and the fake refresher writes to it, so a retry after a renewal carries the
 * new token. Tokens, recorded calls and demo mode are module-wide state, so they are put back
 * around each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AuthStore } from '../../backend/auth-store'
import { AuthorizedClient } from '../../backend/authorized-client'
import { BackendClient } from '../../backend/backend-client'
import type { TokenRefresher } from '../../backend/token-refresh'
import { type DemoWorkspace, setDemoWorkspace } from '../../base/demo-state'
import { type Host, initHost } from '../../base/host'
import { createAgentFetch } from './agent-fetch'

const auth = { accessToken: 'old', refreshToken: 'r', email: 'a@b.de' }
const store = { read: async () => ({ ...auth }) } as unknown as AuthStore
const refreshAccessToken = vi.fn(async () => {
  auth.accessToken = 'new'
})
const handleAuthRevocation = vi.fn(async () => true)
const backend = vi.fn<typeof fetch>()
const agentFetch = createAgentFetch(
  new AuthorizedClient(new BackendClient('https://back.end', async () => 'device'), store, {
    refreshAccessToken,
  } as unknown as TokenRefresher),
)

beforeEach(() => {
  // Clears the recorded calls but keeps the implementation of `refreshAccessToken`, which must go
  // on writing the new token.
  vi.clearAllMocks()
  auth.accessToken = 'old'
  vi.stubGlobal('fetch', backend)
  initHost({ handleAuthRevocation } as unknown as Host)
})
afterEach(() => {
  // Without this, demo mode from one test would make the first check of the next request throw.
  setDemoWorkspace(null)
  vi.unstubAllGlobals()
})

const refuse = (status: number, code: string) => Response.json({ error: { code, message: 'no' } }, { status })

test('an expired token is renewed once, and error responses are returned', async () => {
  // The first answer meets the old token and the second the retry, so the 500 shows that a failure
  // other than 401 comes back as a response.
  backend.mockResolvedValueOnce(refuse(401, 'invalid_token')).mockResolvedValueOnce(refuse(500, 'x'))
  const response = await agentFetch('/v1/agent/memory', { body: { memory: '' }, accept: 'sse' })
  expect(response.status).toBe(500)
  expect(refreshAccessToken).toHaveBeenCalledTimes(1)
  const [address, request] = backend.mock.lastCall!
  expect(address).toBe('https://back.end/v1/agent/memory')
  expect(request).toMatchObject({
    method: 'POST',
    headers: { Authorization: 'Bearer new', 'X-Device-Id': 'device', Accept: 'text/event-stream' },
  })
})

test('a response about a revoked device ends the sign-in', async () => {
  backend.mockResolvedValueOnce(refuse(401, 'device_revoked'))
  await expect(agentFetch('/v1/agent/memory')).rejects.toMatchObject({
    name: 'AgentAuthError',
    code: 'device_revoked',
    httpStatus: 401,
  })
  expect(handleAuthRevocation).toHaveBeenCalledTimes(1)
  // The error code decides: `invalid_token` leads to a renewal, `device_revoked` doesn't.
  expect(refreshAccessToken).not.toHaveBeenCalled()
})

test('requests fail while no user is signed in, and when demo mode has started meanwhile', async () => {
  auth.accessToken = ''
  await expect(agentFetch('/v1/agent/memory')).rejects.toMatchObject({
    code: 'unauthorized',
    httpStatus: 401,
  })
  expect(backend).not.toHaveBeenCalled()

  auth.accessToken = 'old'
  // Demo mode starts while the request is under way: the check before it has passed, so the one
  // after it must discard a response that is fine in itself.
  backend.mockImplementationOnce(async () => {
    setDemoWorkspace({ locale: 'en' } as unknown as DemoWorkspace)
    return Response.json({})
  })
  await expect(agentFetch('/v1/agent/memory')).rejects.toMatchObject({ code: 'demo_mode', httpStatus: 409 })
})

test('a complete URL is requested unchanged', async () => {
  backend.mockResolvedValueOnce(Response.json({}))
  await agentFetch('https://other.end/x')
  expect(backend.mock.lastCall?.[0]).toBe('https://other.end/x')
})
