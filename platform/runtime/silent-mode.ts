import type { DesktopAccess } from './desktop-access'
import type { Emit } from './events'

/**
 * Tells the main process of hotkeys, except while an application is in front that the user wants left alone.
 * A press that was told has its release told too, wherever the focus is by then.
 */
export class HotkeyReports {
  readonly #emit: Emit
  readonly #pressed = new Set<string>()
  #silentApplications: string[] = []

  constructor(emit: Emit) {
    this.#emit = emit
  }

  setSilentMode(enabled: boolean, applicationIdentifiers: string[]): void {
    this.#silentApplications = enabled ? applicationIdentifiers : []
  }

  pressed(id: string, desktop: DesktopAccess): void {
    if (this.#silentApplications.length > 0 && desktop.isInFront(this.#silentApplications)) return
    this.#pressed.add(id)
    this.#emit({ event: 'hotkey-pressed', id })
  }

  released(id: string, durationMs: number, releasedAt: number): void {
    if (!this.#pressed.delete(id)) return
    this.#emit({ event: 'hotkey-released', id, duration_ms: durationMs, released_at: releasedAt })
  }
}
