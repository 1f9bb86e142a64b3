import { descendsFrom } from '../../x11/process-finder'
import type { ApplicationWindow, Windows } from './windows'

/**
 * Follows in which window the user works. Overlays of this application, such as the capsule, don't count,
 * although they may have the focus.
 */
export class Workplace {
  readonly #windows: Windows
  readonly #hostPid: number
  #inFront: ApplicationWindow | null = null
  #outside: ApplicationWindow | null = null

  private constructor(windows: Windows, hostPid: number) {
    this.#windows = windows
    this.#hostPid = hostPid
  }

  /**
   * The listener is called with the active application now and after each change; with `null` when none is
   * active.
   */
  static async follow(
    windows: Windows,
    hostPid: number,
    listener: (window: ApplicationWindow | null) => void,
  ): Promise<Workplace> {
    const workplace = new Workplace(windows, hostPid)
    await windows.followFront(async window => {
      listener(window)
      if (!window) return
      workplace.#inFront = window
      if (!(await workplace.#isOurs(window))) workplace.#outside = window
    })
    return workplace
  }

  async window(): Promise<ApplicationWindow | null> {
    const focused = await this.#windows.focused()
    const isOverlay = focused && !focused.isManaged && (await this.#isOurs(focused))
    return isOverlay && this.#inFront ? this.#windows.find(this.#inFront.id) : focused
  }

  /**
   * The window in which the user works or, when there is none or it belongs to this application, the last one
   * outside it.
   */
  async outsideWindow(): Promise<ApplicationWindow | null> {
    const window = await this.window()
    if (window && !(await this.#isOurs(window))) return window
    return this.#outside && this.#windows.find(this.#outside.id)
  }

  #isOurs({ pid }: ApplicationWindow): Promise<boolean> {
    return descendsFrom(pid, this.#hostPid)
  }
}
