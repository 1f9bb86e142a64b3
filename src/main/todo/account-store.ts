import { randomUUID } from 'node:crypto'
import type { HelpDoInferenceRequest } from '#shared/todo/records'
import type { DatabaseResolver } from '../database/connection'

export interface RunningInference {
  phase: 'running'
  request: HelpDoInferenceRequest
  /** Identifies this attempt to turn a sentence into to-dos. An older one that ends late changes nothing. */
  attempt: string
}

export type HelpDoInferenceState =
  | { phase: 'idle' }
  | RunningInference
  /**
   * The last attempt to turn a sentence into to-dos has failed. The next one with the same sentence repeats
   * its request, which the service recognises by its id.
   */
  | { phase: 'retryable'; request: HelpDoInferenceRequest }

export interface HelpDoAccountRow {
  /** Position up to which the service's changes have been read. */
  cursor: number
  inference: HelpDoInferenceState
}

/**
 * Stores for each owner of to-dos how far the service's changes have been read, and the last sentence if the
 * service hasn't turned it into to-dos yet.
 */
export class HelpDoAccountStore {
  constructor(private readonly resolveDb: DatabaseResolver) {}

  /** Creates the account on its first use. To-dos can be stored only for an owner who has one. */
  read(owner: string): HelpDoAccountRow {
    const db = this.resolveDb()
    db.prepare('INSERT INTO help_do_accounts (owner) VALUES (?) ON CONFLICT DO NOTHING').run(owner)
    const row = db
      .prepare<[string], { cursor: number; inference_json: string }>(
        'SELECT cursor, inference_json FROM help_do_accounts WHERE owner = ?',
      )
      .get(owner)!
    return { cursor: row.cursor, inference: JSON.parse(row.inference_json) }
  }

  begin(owner: string, text: string): RunningInference | 'busy' {
    const db = this.resolveDb()
    return db.transaction(() => {
      const { inference } = this.read(owner)
      if (inference.phase === 'running') return 'busy'
      const isRetry = inference.phase === 'retryable' && inference.request.text === text
      const running: RunningInference = {
        phase: 'running',
        request: isRetry ? inference.request : newRequest(text),
        attempt: randomUUID(),
      }
      db.prepare('UPDATE help_do_accounts SET inference_json = ? WHERE owner = ?').run(
        JSON.stringify(running),
        owner,
      )
      return running
    })()
  }

  /** Ends an attempt to turn a sentence into to-dos. Returns false when it is no longer the current one. */
  finish(owner: string, { request, attempt }: RunningInference, outcome: 'idle' | 'retryable'): boolean {
    const finished: HelpDoInferenceState =
      outcome === 'idle' ? { phase: 'idle' } : { phase: 'retryable', request }
    const { changes } = this.resolveDb()
      .prepare(
        `UPDATE help_do_accounts SET inference_json = ?
         WHERE owner = ? AND inference_phase = 'running' AND json_extract(inference_json, '$.attempt') = ?`,
      )
      .run(JSON.stringify(finished), owner, attempt)
    return changes === 1
  }
}

function newRequest(text: string): HelpDoInferenceRequest {
  return {
    request_id: randomUUID(),
    text,
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    local_now: new Date().toISOString(),
  }
}
