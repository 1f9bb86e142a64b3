import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { type IncomingMessage, request } from 'node:http'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startTestBackend } from '../testing/test-user'

let backend: Awaited<ReturnType<typeof startTestBackend>>
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

async function statusOf(headers: Record<string, string>): Promise<number | undefined> {
  const [response] = (await once(request(backend.url, { headers }).end(), 'response')) as [IncomingMessage]
  response.resume()
  return response.statusCode
}

test("requests from pages of other sites are refused, even if the site's domain points to this address", async () => {
  const own = `127.0.0.1:${backend.port}`
  expect(await statusOf({ host: own })).toBe(200)
  expect(await statusOf({ host: own, origin: `http://${own}` })).toBe(200)
  expect(await statusOf({ host: own, origin: 'https://site.example' })).toBe(403)
  expect(await statusOf({ host: 'site.example', origin: 'http://site.example' })).toBe(403)
  const upgrade = { connection: 'upgrade', upgrade: 'websocket', origin: 'https://site.example' }
  const socket = request(`${backend.url}/v1/asr/stream`, { headers: upgrade }).end()
  const [{ statusCode }] = (await once(socket, 'response')) as [IncomingMessage]
  expect(statusCode).toBe(404)
})

// Skipped unless the tests run as root: only root can start a program as another user.
test.runIf(process.getuid!() === 0)(
  'connections of other users of the computer are closed without a response',
  async () => {
    const call = async (uid: number) => {
      const program = `fetch('${backend.url}').then(({ status }) => console.log(status), () => {})`
      const { stdout } = await promisify(execFile)(process.execPath, ['-e', program], { uid, cwd: '/' })
      return stdout.trim()
    }
    expect(await call(0)).toBe('200')
    expect(await call(65_534)).toBe('')
  },
)
