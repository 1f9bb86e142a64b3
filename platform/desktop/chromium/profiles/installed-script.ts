import type { FrameScript } from '../../contract'
import type { DevToolsSession } from '../devtools-connection'
import { frameWorldScript } from '../page-scripts'

interface Question {
  id: number
  message: unknown
  url: string
  isMainFrame: boolean
}

/** A script in each document of the frames that it was put into. */
export class InstalledScript {
  static #count = 0
  readonly #script: FrameScript
  /** Null when it can't be read. */
  readonly #source: Promise<string | null>
  /** Names the script's world, and its way to us. */
  readonly #name = `frameScript${++InstalledScript.#count}`
  /** Where it runs, each with the browser's name for it there. */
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

  /** Also in documents that are open already. Settles when the next document may begin. */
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
    // A frame that waits for us answers later.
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

  /** Documents that are open keep what it has done to them. */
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
