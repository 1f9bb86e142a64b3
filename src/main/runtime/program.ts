import type { RuntimeStatus } from '#shared/snapshot/records'

export interface RuntimeCommand {
  method: 'GET' | 'POST'
  path: string
  body?: object
  /** Milliseconds; with null the command may take as long as it takes. */
  timeout: number | null
}

export interface RuntimeAnswer {
  status: number
  body: string
}

/** The program behind the client: the real one, or the fakes of the automation mode. */
export interface RuntimeProgram {
  /** Takes commands. */
  readonly isReady: boolean
  /** What runs, or would run. */
  readonly executable: string
  status(): RuntimeStatus
  /** Makes sure that it runs and is ready. Fails when it ends before. */
  start(): Promise<void>
  /** Ends it in an orderly way, or by force when it takes too long; `fast` has less patience. */
  shutdown(fast?: boolean): Promise<void>
  /** Ends it at once. */
  forceKillSync(): void
  send(command: RuntimeCommand): Promise<RuntimeAnswer>
}
