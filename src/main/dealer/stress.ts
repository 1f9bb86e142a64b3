// A stress test for developers: it opens the workspace with a new question again and again.
import {
  type DealerStressConfig,
  type DealerStressState,
  dealerStressConfigSchema,
} from '#shared/dealer/records'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { devLog } from '../base/dev-log'
import { broadcastSessionSnapshot } from '../base/host'
import { mainState } from '../base/state'
import type { SettingsStore } from '../settings/settings-store'
import type { DealerClient } from './client'
import type { DealerSearch } from './search'

interface StressServices {
  client: Pick<DealerClient, 'closeDealerWindows'>
  search: Pick<DealerSearch, 'openDealerWindows'>
  settings: Pick<SettingsStore, 'read'>
}

export class DealerStress {
  readonly #services: StressServices
  #timer: NodeJS.Timeout | undefined

  constructor(services: StressServices) {
    this.#services = services
  }

  startDealerStress(config: Partial<DealerStressConfig>): void {
    const { intervalMs, queryPrefix } = stress()
    const chosen = dealerStressConfigSchema.parse({ intervalMs, queryPrefix, ...config })
    this.#publish('enabled', { ...chosen, enabled: true, lastError: null })
    void this.runDealerStressIteration()
  }

  /** Stops the test. An iteration that is already running is still completed. */
  stopDealerStress(): void {
    if (!stress().enabled) return
    clearTimeout(this.#timer)
    this.#publish('disabled', { enabled: false, nextRunAt: null })
  }

  async runDealerStressIteration(): Promise<void> {
    const { enabled, running, iteration, queryPrefix } = stress()
    if (!enabled || running) return
    clearTimeout(this.#timer)
    const lastStartedAt = new Date().toISOString()
    const round = iteration + 1
    const lastQuery = `${queryPrefix} 第 ${round} 轮 ${lastStartedAt}`
    const begun = { running: true, nextRunAt: null, iteration: round, lastStartedAt, lastError: null }
    this.#publish('iteration start', { ...begun, lastQuery })
    const lastError = await this.#reopen(lastQuery)
    const lastCompletedAt = new Date().toISOString()
    const nextRunAt = stress().enabled ? new Date(Date.now() + stress().intervalMs).toISOString() : null
    this.#publish('iteration end', { running: false, lastCompletedAt, lastError, nextRunAt })
    if (nextRunAt) this.#timer = setTimeout(() => this.runDealerStressIteration(), stress().intervalMs)
  }

  /** Reopens the workspace with a new question. Resolves to an error message, or to `null` on success. */
  async #reopen(query: string): Promise<string | null> {
    const { client, search, settings } = this.#services
    const current = await settings.read().catch(() => DEFAULT_SETTINGS)
    client.closeDealerWindows()
    return (await search.openDealerWindows(query, current)) ? null : 'The workspace could not be opened'
  }

  #publish(event: string, change: Partial<DealerStressState>): void {
    mainState.dealerState = { ...mainState.dealerState, stress: { ...stress(), ...change } }
    devLog(`[nuv] dealer stress ${event} ${JSON.stringify(stress())}`)
    broadcastSessionSnapshot({ skipSideEffects: true })
  }
}

const stress = () => mainState.dealerState.stress
