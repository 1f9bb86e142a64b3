import { beforeEach, expect, test, vi } from 'vitest'
import type { CorrectTextRequest } from '#shared/notes/requests'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { FakePage } from '../base/testing/fake-pages'
import { inlineCorrectionRequests } from './inline-correction'

let page: FakePage
let answer: (path: string, signal: AbortSignal) => Response
let accessToken: string | null
let requests: ReturnType<typeof inlineCorrectionRequests>
beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
  installFakeDesktop()
  page = new FakePage(1)
  accessToken = 'token'
  requests = inlineCorrectionRequests({
    backend: {
      async request(path, options) {
        const signal = options!.signal!
        signal.throwIfAborted()
        return answer(path, signal)
      },
    },
    signIn: { read: async () => ({ accessToken }) as never },
    settings: { read: async () => DEFAULT_SETTINGS },
  })
})

const correct = (request: CorrectTextRequest) => requests.correctText!(page, request)
const shown = () => page.received('nuv:correct-text-partial')
const event = (told: object) => `data: ${JSON.stringify(told)}\n\n`

/** A response that sends one word and then nothing more until the request is aborted. */
function unfinishedStream(signal: AbortSignal): Response {
  const encoder = new TextEncoder()
  return new Response(
    new ReadableStream({
      start(controller) {
        controller.enqueue(encoder.encode(event({ type: 'delta', text: 'We' })))
        signal.addEventListener('abort', () => controller.error(signal.reason))
      },
    }),
  )
}

test('in some modes the page gets the corrected text while it grows, in others only when it is complete', async () => {
  answer = path =>
    path.endsWith('/stream')
      ? new Response(
          event({ type: 'delta', text: 'We ' }) +
            event({ type: 'delta', text: 'met.' }) +
            event({ type: 'done' }),
        )
      : Response.json({ text: 'We met.' })
  expect(await correct({ text: 'we met', mode: 'note-polish' })).toEqual({ text: 'We met.' })
  expect(await correct({ text: 'we met', mode: 'structure' })).toEqual({ text: 'We met.' })
  expect(shown()).toEqual([{ text: 'We ' }, { text: 'We met.' }])
})

test('a long text that arrives quickly is sent to the page in few updates', async () => {
  const words = Array.from({ length: 5_000 }, () => event({ type: 'delta', text: 'word ' }))
  answer = () => new Response(words.join('') + event({ type: 'done' }))
  const { text } = await correct({ text: 'words', mode: 'note-polish' })
  expect(text).toHaveLength(25_000)
  expect(shown().length).toBeLessThan(100)
})

test('a new correction aborts the running one, and the user can cancel a correction', async () => {
  answer = (_path, signal) => unfinishedStream(signal)
  const first = correct({ text: 'a', mode: 'correction' })
  const second = correct({ text: 'b', mode: 'correction' })
  await expect(first).rejects.toThrow('superseded')
  await vi.waitFor(() => expect(shown()).toEqual([{ text: 'We' }]))
  requests.cancelCorrectText!(page)
  await expect(second).rejects.toThrow('cancelled-by-user')
})

test('a failed correction is explained by a message of the application, not of the back end', async () => {
  answer = () => Response.json({ error: { code: 'content_filtered', message: 'policy 17' } }, { status: 422 })
  await expect(correct({ text: 'a', mode: 'structure' })).rejects.toThrow('This content cannot be processed.')
  answer = () => Response.json({ error: { code: 'server_error' } }, { status: 503 })
  await expect(correct({ text: 'a', mode: 'structure' })).rejects.toThrow('The AI service is busy.')
  answer = () => {
    throw new TypeError('fetch failed')
  }
  await expect(correct({ text: 'a', mode: 'structure' })).rejects.toThrow('network')
  accessToken = null
  await expect(correct({ text: 'a', mode: 'structure' })).rejects.toThrow('Sign in first')
})
