import { readFileSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { X11Connection } from '../../x11/connection'
import type { InputExtension } from '../x11/input-watch'
import type { KeyPresser, TestExtension, Typist } from '../x11/typist'

const SETTINGS = path.join(process.env.XDG_CONFIG_HOME || path.join(homedir(), '.config'), 'kwinrc')
const SHIFT_CODE = 50

/** The process in which Plasma asks the user about key presses. Linux cuts process names to 15 characters. */
const ASKING_PROGRAM = 'kwin_eis_prompter'.slice(0, 15)
const QUESTION_COMES_IN_MS = 3000
const LOOK_EVERY_MS = 100
const KEY_COMES_IN_MS = 500

/**
 * Presses keys on Plasma with Wayland. Plasma asks the user before an X11 program may press keys in other
 * applications, and remembers the answer by the name of the process. Only `ask` brings up the question.
 */
export class KdeKeyboard {
  #isAllowedForNow = false

  async isAllowed(): Promise<boolean> {
    return this.#mayPress
  }

  /**
   * Presses a key, so that Plasma asks the user whether this program may do that. Resolves to whether the
   * user has agreed, for good or for this session.
   */
  async ask(): Promise<boolean> {
    // Plasma ignores a connection that was refused once, so each question takes a new one.
    const connection = await X11Connection.open()
    const input = await connection.extension<InputExtension>('xinput')
    const { KeyPress, KeyRelease, FakeInput } = await connection.extension<TestExtension>('xtest')
    input.XISelectEvents(connection.root, { deviceId: input.AllMasterDevices, mask: ['RawKeyPress'] })
    const isHeard = new Promise<true>(resolve => {
      connection.onEvent(({ name, detail }) => {
        if (name === 'XIRawKeyPress' && detail === SHIFT_CODE) resolve(true)
      })
    })
    // Plasma holds these key events back until the user agrees, so their arrival means consent.
    for (const type of [KeyPress, KeyRelease]) FakeInput(type, SHIFT_CODE, 0, 0, 0, 0)
    this.#isAllowedForNow = await Promise.race([isHeard, wasRefused()])
    connection.close()
    return this.#mayPress
  }

  typistBeside(typist: Typist): KeyPresser {
    return {
      has: hotkey => typist.has(hotkey),
      ignoreNext: hotkey => typist.ignoreNext(hotkey),
      // Does nothing: it would be called when the X server reports a hotkey with modifiers, but on Plasma
      // the desktop itself reports those.
      pressIdleKey() {},
      press: (hotkey, window) => {
        if (this.#mayPress) typist.press(hotkey, window)
      },
      click: async point => {
        if (this.#mayPress) await typist.click(point)
      },
    }
  }

  /** Nothing to open or close: this keyboard is always available. */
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

/**
 * Resolves a moment after the user has closed Plasma's question, or when none has appeared in time. Had the
 * user agreed, the key press that causes the question would have arrived by then.
 */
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
