// Decides whether a window that is lost or outdated is recreated, and recreates it.
import type { AppWindow, PageGoneReason } from '#desktop/contract'
import { logError, mainLog } from '../log'
import { isAppQuitting } from '../quitting'

const RECOVERY_CAP = 3
const RECOVERY_WINDOW_MS = 60_000

/**
 * What has happened to a window. "destroyed": it no longer exists. "outdated": a new one would look better,
 * since the desktop has begun to support transparent windows.
 */
export type RecoveryReason = PageGoneReason | 'destroyed' | 'outdated'
export type RecoveryDecision = 'ignore' | 'recreate' | 'give-up'

export interface RecoveryDetails {
  exitCode?: number
  crashed?: boolean
}

const RECOVERABLE_GONE_REASONS: ReadonlySet<RecoveryReason> = new Set([
  'crashed',
  'oom',
  'launch-failed',
  'integrity-failure',
  'abnormal-exit',
  'destroyed',
  'outdated',
])

/** Returns why a window can't show anything; `null` while it works. */
export function windowLoss(window: AppWindow | null): 'destroyed' | 'crashed' | null {
  if (!window || window.isDestroyed()) return 'destroyed'
  return window.page.isCrashed() ? 'crashed' : null
}

export function isWindowAlive(window: AppWindow | null): window is AppWindow {
  return windowLoss(window) === null
}

export function decideRendererRecovery({
  reason,
  appQuitting,
  attemptsInWindow,
  exitCode = 0,
  crashed = false,
}: RecoveryDetails & {
  reason: RecoveryReason
  appQuitting: boolean
  attemptsInWindow: number
}): RecoveryDecision {
  const wasKilled = reason === 'killed' && (crashed || exitCode !== 0)
  if (appQuitting || !(wasKilled || RECOVERABLE_GONE_REASONS.has(reason))) return 'ignore'
  return attemptsInWindow >= RECOVERY_CAP ? 'give-up' : 'recreate'
}

/** Allows at most three recoveries a minute, so that a page that always crashes isn't recreated endlessly. */
export class RendererRecoveryPolicy {
  readonly #now: () => number
  #attempts: number[] = []

  constructor(now = () => Date.now()) {
    this.#now = now
  }

  requestRecovery(reason: RecoveryReason, appQuitting: boolean, details?: RecoveryDetails): RecoveryDecision {
    const now = this.#now()
    this.#attempts = this.#attempts.filter(attempt => now - attempt < RECOVERY_WINDOW_MS)
    const attemptsInWindow = this.#attempts.length
    const decision = decideRendererRecovery({ ...details, reason, appQuitting, attemptsInWindow })
    if (decision === 'recreate') this.#attempts.push(now)
    return decision
  }
}

/** Recreates a window that is lost or outdated, one recovery at a time. */
export class WindowRecovery {
  readonly #policy = new RendererRecoveryPolicy()
  readonly #tag: string
  readonly #current: () => AppWindow | null
  readonly #create: () => Promise<void>
  #underWay: Promise<void> | null = null

  constructor(name: string, current: () => AppWindow | null, create: () => Promise<void>) {
    this.#tag = `[nuv][${name}]`
    this.#current = current
    this.#create = create
  }

  /**
   * Recreates the window, and resolves when that is finished. Returns `null` when no recovery is needed, or
   * when there were too many.
   */
  recover(reason: RecoveryReason, details?: RecoveryDetails): Promise<void> | null {
    if (this.#underWay) return this.#underWay
    const decision = this.#policy.requestRecovery(reason, isAppQuitting(), details)
    if (decision === 'give-up') mainLog(`${this.#tag} recovery cap reached reason=${reason}`, 'error')
    if (decision !== 'recreate') return null
    this.#underWay = this.#recreate(reason).finally(() => {
      this.#underWay = null
    })
    return this.#underWay
  }

  async #recreate(reason: RecoveryReason): Promise<void> {
    // Let the event that reported the loss reach its other listeners first.
    await new Promise(setImmediate)
    if (isAppQuitting()) return
    mainLog(`${this.#tag} recreating window reason=${reason}`, 'warn')
    try {
      this.#current()?.destroy()
      await this.#create()
      const window = this.#current()
      if (isAppQuitting() || !window || window.isDestroyed() || window.page.isCrashed()) return
      mainLog(`${this.#tag} recovery completed reason=${reason}`)
    } catch (error) {
      logError(`${this.#tag} recovery failed reason=${reason}`, error)
    }
  }
}
