import { descendsFrom } from '../../x11/process-finder'
import type { ApplicationWindow, Windows } from './windows'

/** Follows where the user works. The application's own overlays only borrow the focus. */
export class Workplace {
  readonly #windows: Windows
  readonly #hostPid: number
  #inFront: ApplicationWindow | null = null
  #outside: ApplicationWindow | null = null

  private constructor(windows: Windows, hostPid: number) {
    this.#windows = windows
    this.#hostPid = hostPid
  }

  /** The listener hears of each application that comes to the front. */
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

  /** The same, or where the user was before they turned to this application. */
  async outsideWindow(): Promise<ApplicationWindow | null> {
    const window = await this.window()
    if (window && !(await this.#isOurs(window))) return window
    return this.#outside && this.#windows.find(this.#outside.id)
  }

  #isOurs({ pid }: ApplicationWindow): Promise<boolean> {
    return descendsFrom(pid, this.#hostPid)
  }
}
