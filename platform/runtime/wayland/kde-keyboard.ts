import { readFileSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { X11Connection } from '../../x11/connection'
import type { InputExtension } from '../x11/input-watch'
import type { TestExtension, Types, Typist } from '../x11/typist'

const SETTINGS = path.join(process.env.XDG_CONFIG_HOME || path.join(homedir(), '.config'), 'kwinrc')
const SHIFT_CODE = 50

/** The program that puts the question; the system keeps no longer names. */
const ASKING_PROGRAM = 'kwin_eis_prompter'.slice(0, 15)
const QUESTION_COMES_IN_MS = 3000
const LOOK_EVERY_MS = 100
const KEY_COMES_IN_MS = 500

/**
 * Plasma asks its user before an X11 program presses keys for other applications, and knows it by the name of its process. Only
 * `ask` brings up the question.
 */
export class KdeKeyboard {
  #isAllowedForNow = false

  async isAllowed(): Promise<boolean> {
    return this.#mayPress
  }

  /** Answers whether the user has agreed, for good or for this session. */
  async ask(): Promise<boolean> {
    // Whoever was refused once is not heard again: this takes a connection of its own.
    const connection = await X11Connection.open()
    const input = await connection.extension<InputExtension>('xinput')
    const { KeyPress, KeyRelease, FakeInput } = await connection.extension<TestExtension>('xtest')
    input.XISelectEvents(connection.root, { deviceId: input.AllMasterDevices, mask: ['RawKeyPress'] })
    const isHeard = new Promise<true>(resolve => {
      connection.onEvent(({ name, detail }) => {
        if (name === 'XIRawKeyPress' && detail === SHIFT_CODE) resolve(true)
      })
    })
    // The desktop keeps it until the answer is yes.
    for (const type of [KeyPress, KeyRelease]) FakeInput(type, SHIFT_CODE, 0, 0, 0, 0)
    this.#isAllowedForNow = await Promise.race([isHeard, wasRefused()])
    connection.close()
    return this.#mayPress
  }

  typistBeside(typist: Typist): Types {
    return {
      has: hotkey => typist.has(hotkey),
      overlook: hotkey => typist.overlook(hotkey),
      // Nobody sees parts of the hotkeys that Plasma takes.
      pressIdleKey() {},
      press: (hotkey, window) => {
        if (this.#mayPress) typist.press(hotkey, window)
      },
      click: async point => {
        if (this.#mayPress) await typist.click(point)
      },
    }
  }

  /** It is always there. */
  async take(): Promise<void> {}
  async end(): Promise<void> {}

  get #mayPress(): boolean {
    return this.#isAllowedForNow || isAllowedForGood()
  }
}

function isAllowedForGood(): boolean {
  try {
    const [, display = ''] = readFileSync(SETTINGS, 'utf8').split(/^\[Xwayland\]$/m)
    const [settings = ''] = display.split(/^\[/m)
    const [, programs = ''] = /^XwaylandEisNoPromptApps=(.*)$/m.exec(settings) ?? []
    return programs.split(',').includes(process.title) || /^XwaylandEisNoPrompt=true$/m.test(settings)
  } catch {
    return false
  }
}

/** Settles some time after the question has gone, or should have come. */
async function wasRefused(): Promise<false> {
  const deadline = performance.now() + QUESTION_COMES_IN_MS
  while (!(await isQuestionOpen()) && performance.now() < deadline) await delay(LOOK_EVERY_MS)
  while (await isQuestionOpen()) await delay(LOOK_EVERY_MS)
  await delay(KEY_COMES_IN_MS)
  return false
}

async function isQuestionOpen(): Promise<boolean> {
  const pids = (await readdir('/proc')).filter(name => /^\d+$/.test(name))
  const names = await Promise.all(pids.map(pid => readFile(`/proc/${pid}/comm`, 'utf8').catch(() => '')))
  return names.some(name => name.trim() === ASKING_PROGRAM)
}
