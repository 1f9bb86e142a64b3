import type { RuntimeStatus } from '#shared/snapshot/records'

export interface RuntimeCommand {
  method: 'GET' | 'POST'
  path: string
  body?: object
  /** Time limit for the runtime program's answer, in milliseconds; `null` for none. */
  timeout: number | null
}

export interface RuntimeAnswer {
  status: number
  body: string
}

/** The runtime program as `RuntimeClient` uses it: the real one, or a fake for automation and tests. */
export interface RuntimeProgram {
  /** True while the runtime program accepts commands. */
  readonly isReady: boolean
  /** Path of the runtime program, whether or not it is running. */
  readonly executable: string
  status(): RuntimeStatus
  /**
   * Starts the runtime program if it isn't running, and resolves when it accepts commands. Rejects when it
   * exits before that.
   */
  start(): Promise<void>
  /** Asks the runtime program to exit, and kills it after a time, which is shorter with `fast`. */
  shutdown(fast?: boolean): Promise<void>
  /** Kills the runtime program at once. */
  forceKillSync(): void
  send(command: RuntimeCommand): Promise<RuntimeAnswer>
}
