import { type ChildProcess, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { connect } from 'node:net'
import { createInterface } from 'node:readline'
import type { Readable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import { waitUntil } from '../../platform/virtual-desktop/wait-until'

const PROGRAM = fileURLToPath(new URL('../../dist/resources/runtime/main.js', import.meta.url))

export interface ToldEvent {
  event: string
  [field: string]: unknown
}

export interface Answer {
  status: number
  // biome-ignore lint/suspicious/noExplicitAny: a test states what it expects of the body.
  body: any
}

/** Starts the runtime program as the main process does: with three pipes, and a port for requests. */
export class RuntimeProgram {
  readonly process: ChildProcess
  /** Events that the program has printed on its standard output since the last `forgetEvents`, in order. */
  readonly events: ToldEvent[] = []
  /** Text that the program has written to its standard error. */
  diagnostics = ''
  readonly #token: string = randomUUID()
  readonly #controlSocket: string
  readonly #exited: Promise<unknown>
  #port: unknown

  private constructor(environment: NodeJS.ProcessEnv) {
    this.process = spawn(process.execPath, [PROGRAM], {
      stdio: 'pipe',
      env: {
        NUV_PARENT_WATCH: '1',
        NUV_HOST_PID: String(process.pid),
        ...environment,
        NUV_RUNTIME_TOKEN: this.#token,
      },
    })
    this.#controlSocket = environment.NUV_RUNTIME_CONTROL_SOCKET ?? ''
    this.#exited = once(this.process, 'exit')
    createInterface(this.process.stdout as Readable).on('line', line => this.events.push(JSON.parse(line)))
    this.process.stderr?.on('data', chunk => {
      this.diagnostics += chunk
    })
  }

  static async start(environment: NodeJS.ProcessEnv): Promise<RuntimeProgram> {
    const program = new RuntimeProgram(environment)
    program.#port = (await program.told('runtime-ready')).port
    return program
  }

  /** Forgets all earlier events, so that the test waits only for those that it causes itself. */
  forgetEvents(): void {
    this.events.length = 0
  }

  /** Sends a request to the program: `await program.ask('POST /sessions/start', {...})`. */
  async ask(command: string, body?: object, token = this.#token): Promise<Answer> {
    const [method, path] = command.split(' ')
    const response = await fetch(`http://127.0.0.1:${this.#port}${path}`, {
      method,
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
      body: body && JSON.stringify(body),
    })
    return { status: response.status, body: await response.json() }
  }

  /** Resolves to the first event with this name and these fields, as soon as it has arrived. */
  told(event: string, fields: object = {}): Promise<ToldEvent> {
    const isMeant = (told: ToldEvent) =>
      told.event === event && Object.entries(fields).every(([name, value]) => told[name] === value)
    return waitUntil(`${event} ${JSON.stringify(fields)}`, () => this.events.find(isMeant))
  }

  /**
   * Orders the program to simulate a fault, such as an unplugged microphone, or to end it. The order goes
   * through the socket that `NUV_RUNTIME_CONTROL_SOCKET` names.
   */
  async order(order: string, fields: object = {}): Promise<void> {
    const connection = connect(this.#controlSocket)
    connection.write(`${JSON.stringify({ order, ...fields })}\n`)
    await Promise.race([once(connection, 'data'), once(connection, 'close')])
    connection.destroy()
  }

  /** Closes the standard input, by which the main process tells the program to exit. */
  async stop(): Promise<void> {
    this.process.stdin?.end()
    await this.#exited
  }

  async exited(): Promise<void> {
    await this.#exited
  }
}
