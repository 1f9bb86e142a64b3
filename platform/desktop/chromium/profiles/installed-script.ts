import type { FrameScript } from '../../contract'
import type { DevToolsSession } from '../devtools-connection'
import { frameWorldScript } from '../page-scripts'

interface Question {
  id: number
  message: unknown
  url: string
  isMainFrame: boolean
}

/** A frame script of a profile, installed in the profile's pages and frames. */
export class InstalledScript {
  static #count = 0
  readonly #script: FrameScript
  /** The text of the script; `null` when its file can't be read. */
  readonly #source: Promise<string | null>
  /** The name of the script's JavaScript world, and of the function by which it asks the application. */
  readonly #name = `frameScript${++InstalledScript.#count}`
  /** The sessions in which the script runs, each with the browser's identifier for it. */
  readonly #places = new Map<DevToolsSession, string>()
  #isRemoved = false

  constructor(script: FrameScript, source: Promise<string>) {
    this.#script = script
    this.#source = source.then(
      text => frameWorldScript(this.#name, text),
      error => {
        console.error(error.message)
        return null
      },
    )
  }

  /**
   * Adds the script to all documents of a session, including those that are already open. Resolves when the
   * next document may load.
   */
  async installIn(session: DevToolsSession): Promise<void> {
    const source = await this.#source
    if (!source || this.#isRemoved) return
    const name = this.#name
    session.on('Runtime.bindingCalled', ({ name: called, payload, executionContextId }) => {
      if (called === name) this.#answer(session, executionContextId, JSON.parse(payload))
    })
    session.ended.add(() => this.#places.delete(session))
    session.post('Runtime.enable')
    session.post('Runtime.addBinding', { name, executionContextName: name })
    // Don't await the answer of the frame: it may be paused until this function returns.
    session
      .send('Page.addScriptToEvaluateOnNewDocument', { source, worldName: name, runImmediately: true })
      .then(
        ({ identifier }) => {
          this.#places.set(session, identifier)
          if (this.#isRemoved) this.remove()
        },
        () => {},
      )
  }

  /** Removes the script from future documents. What it has changed in open documents stays. */
  remove(): void {
    this.#isRemoved = true
    for (const [session, identifier] of this.#places) {
      session.post('Page.removeScriptToEvaluateOnNewDocument', { identifier })
    }
    this.#places.clear()
  }

  async #answer(session: DevToolsSession, world: number, question: Question): Promise<void> {
    const { id, message, url, isMainFrame } = question
    const answer = this.#isRemoved ? null : await this.#script.answer(message, { url, isMainFrame })
    session.post('Runtime.callFunctionOn', {
      functionDeclaration: 'function (id, answer) { shellAnswers(id, answer) }',
      arguments: [{ value: id }, { value: answer ?? null }],
      executionContextId: world,
    })
  }
}
