import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { VirtualDesktop } from '../../virtual-desktop/virtual-desktop'
import { KeyQuestions } from './key-questions'

let desktop: VirtualDesktop

beforeAll(async () => {
  desktop = await VirtualDesktop.start()
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.environment.DBUS_SESSION_BUS_ADDRESS)
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await desktop.stop()
})

/** A program that has the name of GNOME's own program for questions about hotkeys. */
const PROGRAM = `
  const { sessionBus } = await import('@jellybrick/dbus-next')
  await sessionBus().requestName('org.gnome.Settings.GlobalShortcutsProvider')
  console.log('It is there')
`

test('the program that has asked about the hotkeys is ended, but not while it shows a question', async () => {
  const program = spawn(process.execPath, ['--input-type=module', '--eval', PROGRAM])
  await once(program.stdout, 'data')
  let isAsking = true
  const questions = new KeyQuestions(async pid => pid === program.pid && isAsking)
  expect(await questions.endProgram()).toBe(true)

  await questions.remember()
  expect(await questions.endProgram()).toBe(false)
  expect(program.signalCode).toBeNull()

  isAsking = false
  await expect.poll(() => questions.endProgram()).toBe(true)
  await expect.poll(() => program.signalCode).toBe('SIGTERM')
  await questions.end()
})
