import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { build, type Rolldown } from 'vite'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { buildSettings } from '#shared/build-settings'
import { startTestBackend } from '../../../platform/backend/testing/test-user'
import { TestShell } from '../../../test/support/test-shell'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { isAllowedRecaptchaUrl, openRecaptchaWindow } from './recaptcha-window'

const page = `${buildSettings.recaptchaOrigin}/recaptcha`

test.each([
  [`${page}?action=auth_register`, true],
  [`${page}?action=auth_resend_verification`, true],
  [`${page}?action=auth_login`, false],
  [`${page}?action=auth_register&next=/`, false],
  [`${page}/?action=auth_register`, false],
  [`${page.replace('https', 'http')}?action=auth_register`, false],
  ['https://elsewhere.example/recaptcha?action=auth_register', false],
  ['recaptcha', false],
])('the window may show %s: %s', (address, isAllowed) => {
  expect(isAllowedRecaptchaUrl(address)).toBe(isAllowed)
})

describe('the window', () => {
  const answer = {
    source: 'zorvik-recaptcha',
    action: 'auth_register',
    type: 'recaptcha-token',
    token: 'abc',
  }
  let desktop: FakeDesktop
  beforeEach(() => {
    vi.useFakeTimers()
    desktop = installFakeDesktop()
  })
  afterEach(() => void vi.useRealTimers())

  function open() {
    const result = openRecaptchaWindow(desktop, 'auth_register')
    const window = desktop.windows.all()[0]!
    const post = (message: unknown, sender = window.page) =>
      desktop.messages.ask('nuv:recaptcha-result', sender, message)
    return { result, window, post }
  }

  test('accepts only a token from its own page for the requested action, and closes then', async () => {
    const { result, window, post } = open()
    const stranger = desktop.windows.create({ width: 1, height: 1, page: {} })
    await post(answer, stranger.page)
    await post({ ...answer, action: 'auth_resend_verification' })
    await post({ ...answer, token: ' ' })
    await post(null)
    expect(window.isDestroyed()).toBe(false)
    await post(answer)
    expect(await result).toEqual({ ok: true, token: 'abc' })
    expect(window.isDestroyed()).toBe(true)
    expect(vi.getTimerCount()).toBe(0)
    await expect(post(answer)).rejects.toThrow('No handler')
  })

  test('returns an error when the user closes it, after the timeout and for an unknown action', async () => {
    const closed = open()
    closed.window.close()
    expect(await closed.result).toEqual({ ok: false, error: 'cancelled' })

    const { result } = open()
    vi.advanceTimersByTime(120_000)
    expect(await result).toEqual({ ok: false, error: 'timeout' })
    expect(await openRecaptchaWindow(desktop, 'auth_login')).toEqual({ ok: false, error: 'invalid_action' })
  })
})

test('a click on the page of the back end gives a token, in a real browser', async () => {
  const backend = await startTestBackend()
  const shell = await TestShell.start({ standIns: { [buildSettings.recaptchaOrigin]: backend.url } })
  try {
    const click = `addEventListener('load', () => document.querySelector('button').click())`
    await writeFile(path.join(shell.folder, 'bridge/recaptcha-relay.js'), `${await buildRelay()}\n${click}`)
    const result = await openRecaptchaWindow(shell.desktop, 'auth_register')
    expect(result).toEqual({ ok: true, token: expect.stringMatching(/./) })

    await backend.close()
    vi.spyOn(console, 'error').mockImplementation(() => {})
    expect(await openRecaptchaWindow(shell.desktop, 'auth_register')).toEqual({
      ok: false,
      error: 'load_failed',
    })
  } finally {
    await shell.stop()
  }
})

async function buildRelay(): Promise<string> {
  const { output } = (await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      write: false,
      rolldownOptions: {
        input: path.resolve(import.meta.dirname, '../../bridge/recaptcha-relay.ts'),
        output: { format: 'iife' },
      },
    },
  })) as Rolldown.RolldownOutput
  return output[0].code
}
