import { EMPTY_RUNTIME_STATUS } from '#shared/snapshot/records'
import type { RuntimeAnswer, RuntimeCommand, RuntimeProgram } from '../program'

type Answer = unknown | ((body: object | undefined) => unknown)

/**
 * A runtime program in memory, which answers as a test tells it:
 *
 *     const program = new FakeProgram({ '/insert': { ok: true } })
 *     const runtime = new RuntimeClient(() => program)
 */
export class FakeProgram implements RuntimeProgram {
  isReady = false
  readonly executable = 'nuv-runtime'
  starts = 0
  /** Answers by the path of the request. Requests to other paths get an empty object. */
  readonly answers: Record<string, Answer>
  readonly asked: RuntimeCommand[] = []

  constructor(answers: Record<string, Answer> = {}) {
    this.answers = answers
  }

  status = () => ({ ...EMPTY_RUNTIME_STATUS, healthy: this.isReady })

  async start(): Promise<void> {
    if (!this.isReady) this.starts += 1
    this.isReady = true
  }

  async shutdown(): Promise<void> {
    this.isReady = false
  }

  forceKillSync(): void {
    this.isReady = false
  }

  async send(command: RuntimeCommand): Promise<RuntimeAnswer> {
    this.asked.push(command)
    const answer = this.answers[command.path] ?? {}
    const body = await (typeof answer === 'function' ? answer(command.body) : answer)
    return { status: 200, body: JSON.stringify(body) }
  }
}
