import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { RunningApplication } from '../platform/virtual-desktop/application'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { DictatingUser } from './support/dictating-user'

let user: DictatingUser
beforeAll(async () => {
  user = await DictatingUser.start({ isDevelopment: true })
})
afterAll(() => user.leave())

const isMuted = async () => (await user.desktop.run('pactl', 'get-sink-mute', 'speaker')).endsWith('yes')
/** Lists the programs that record from a microphone. */
const microphones = () => user.desktop.run('pactl', 'list', 'short', 'source-outputs')
const windowInFront = async () => (await user.desktop.focusedWindow()).title
const toggleDebugWindow = () => user.desktop.press('ctrl+alt+d')

test('a key shows and hides the debug window, whose page stays as it was', async () => {
  await toggleDebugWindow()
  await waitUntil('the debug window has the focus', async () => (await windowInFront()).includes('Debug'))
  const page = await user.application.page('debug')
  await page.evaluate(() => document.body.setAttribute('data-mark', 'kept'))
  await toggleDebugWindow()
  await waitUntil('the debug window is hidden', async () => !(await windowInFront()).includes('Debug'))
  // Suspends all hotkeys for a moment, as the settings do while the user records a new one.
  await user.page.evaluate(() => nuv.suspendHotkey())
  await user.page.evaluate(() => nuv.resumeHotkey())
  await toggleDebugWindow()
  await waitUntil('the debug window is back', async () => (await windowInFront()).includes('Debug'))
  expect(await page.evaluate(() => document.body.getAttribute('data-mark'))).toBe('kept')
  await toggleDebugWindow()
})

test('a dictation can be replayed, and a speech session is ready again afterwards', async () => {
  await user.editor.focus()
  await user.beginToSpeak('once more')
  await user.finish()
  const { sessionId } = (await user.snapshot()).history[0]!
  const { ok, runs } = await user.page.evaluate(request => nuv.__dev!.replayAsr(request), {
    sessionId,
    times: 2,
    pace: 'fast',
    expectedText: 'Once more',
    useWarm: true,
  } as const)
  expect(runs).toMatchObject([{ error: null }, { error: null }])
  expect(ok).toBe(true)
  expect(runs[0]!.result).toMatchObject({
    finalText: 'Once more',
    metrics: {
      visibleConcatConsistency: 100,
      mainStateMappingConsistency: 100,
      startup: { prefixRetentionOk: true, replaySampleConsistencyOk: true, trace: { warmHit: true } },
    },
  })
  await waitUntil(
    'a speech session stands ready',
    async () => (await user.snapshot()).warmSession.warmState === 'ready',
  )
})

test('clearing the state during a dictation frees the microphone and restores the sound', async () => {
  const before = await microphones()
  await user.editor.focus()
  await user.beginToSpeak('never mind')
  await waitUntil('the computer is silent', isMuted)
  expect(await microphones()).not.toBe(before)
  await user.page.evaluate(() => nuv.__dev!.clearState())
  expect(await isMuted()).toBe(false)
  expect(await microphones()).toBe(before)
  expect(await user.snapshot()).toMatchObject({ activeSession: null, partialText: null })
})

test('simulated errors and HUD states leave no dictation running, and don’t block the next one', async () => {
  const before = await microphones()
  await user.editor.focus()
  await user.beginToSpeak('never mind')
  await user.page.evaluate(() => nuv.__dev!.injectPolishError({ fakeText: 'sample', message: 'no answer' }))
  await waitUntil('the microphone is free', async () => (await microphones()) === before)
  await user.page.evaluate(() => nuv.__dev!.setHudState({ state: 'starting' }))
  await user.beginToSpeak('back to work')
  await user.finish()
  expect((await user.snapshot()).history[0]?.finalText).toContain('Back to work.')
})

test('a script can simulate a dictation without a microphone or a back end', async () => {
  const userData = path.join(user.desktop.folder, 'scripted')
  const application = await RunningApplication.start(user.desktop, {
    userData,
    isDevelopment: true,
    environment: { NUV_E2E_MODE: '1' },
  })
  const page = await application.page()
  const press = async () => {
    await page.evaluate(() => nuv.__dev!.emitHotkeyPressed())
    await page.evaluate(() => nuv.__dev!.emitHotkeyReleased({ durationMs: 50 }))
  }
  const sessionInState = (state: string) =>
    waitUntil(`a session is ${state}`, async () => {
      const { activeSession } = await page.evaluate(() => nuv.__dev!.getSessionDebugState())
      return activeSession?.state === state && activeSession.sessionId
    })
  await page.evaluate(() => nuv.__dev!.seedAuthState())
  await page.evaluate(() => nuv.__dev!.configureE2EStartup({ failStage: 'runtime' }))
  await press()
  await waitUntil('the failure is told', async () => {
    const { hudNotice } = await page.evaluate(() => nuv.getSnapshot())
    return hudNotice?.kind === 'error'
  })
  await press()
  const sessionId = await sessionInState('starting')
  await page.evaluate(id => nuv.__dev!.emitAsrReady({ sessionId: id }), sessionId)
  expect(await sessionInState('recording')).toBe(sessionId)
  await application.quit()
})
