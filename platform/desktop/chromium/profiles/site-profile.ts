import type { FrameScript, Profile, RequestFilter, Unsubscribe } from '../../contract'
import type { DevToolsSession } from '../devtools-connection'
import { InstalledScript } from './installed-script'
import { PageFrames } from './page-frames'
import { RequestGate } from './request-gate'

/** Gives the profile of an outside site its scripts and access to its pages. */
export interface ProfileServices {
  readBridge(name: string): Promise<string>
  /** Opens a session with a page in addition to the one of its window, so that neither disturbs the other. */
  attachTo(targetId: string): Promise<DevToolsSession>
  withPageOf(profile: SiteProfile, work: (session: DevToolsSession) => Promise<void>): Promise<void>
}

export class SiteProfile implements Profile {
  readonly name: string
  readonly #services: ProfileServices
  readonly #pages = new Set<PageFrames>()
  readonly #gate = new RequestGate()
  readonly #scripts = new Set<InstalledScript>()

  constructor(name: string, services: ProfileServices) {
    this.name = name
    this.#services = services
  }

  /**
   * Applies the filter and the scripts of the profile to a page that is still empty. Resolves when the page
   * may load its first document.
   */
  async applyTo(targetId: string): Promise<void> {
    const session = await this.#services.attachTo(targetId)
    const page = new PageFrames(session, (frame, frames) => {
      this.#gate.watch(frame, frames)
      return Promise.all([...this.#scripts].map(script => script.installIn(frame)))
    })
    this.#pages.add(page)
    session.ended.add(() => this.#pages.delete(page))
    await page.ready
  }

  filterRequests(filter: RequestFilter | null): void {
    this.#gate.setFilter(filter, this.#sessions())
  }

  addFrameScript(script: FrameScript): Unsubscribe {
    const installed = new InstalledScript(script, this.#services.readBridge(script.bridge))
    this.#scripts.add(installed)
    for (const session of this.#sessions()) installed.installIn(session)
    return () => {
      this.#scripts.delete(installed)
      installed.remove()
    }
  }

  clear(): Promise<void> {
    return this.#services.withPageOf(this, async page => {
      await page.send('Storage.clearDataForOrigin', { origin: '*', storageTypes: 'all' })
    })
  }

  #sessions(): DevToolsSession[] {
    return [...this.#pages].flatMap(page => [...page.sessions])
  }
}
