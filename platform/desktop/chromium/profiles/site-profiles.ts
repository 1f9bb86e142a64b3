import type { Profiles } from '../../contract'
import type { DevToolsSession } from '../devtools-connection'
import { type ProfileServices, SiteProfile } from './site-profile'

interface SiteProfilesOptions extends Pick<ProfileServices, 'readBridge' | 'withPageOf'> {
  browser(): DevToolsSession
}

export class SiteProfiles implements Profiles {
  readonly #services: ProfileServices
  readonly #opened = new Map<string, SiteProfile>()
  #attacher: Promise<DevToolsSession> | null = null

  constructor({ browser, ...services }: SiteProfilesOptions) {
    this.#services = {
      ...services,
      attachTo: async targetId => {
        // Attach from a separate session: the browser reports each attached page to the session that asked
        // for it, and the main one would take it for a new window.
        this.#attacher ??= attachAgain(browser())
        const attacher = await this.#attacher
        const { sessionId } = await attacher.send('Target.attachToTarget', { targetId, flatten: true })
        return attacher.child(sessionId)
      },
    }
  }

  open(name: string): SiteProfile {
    // The browser stores the profile in a folder of this name.
    if (!/^[a-z0-9_]+$/.test(name)) throw new Error(`"${name}" can't be the name of a profile`)
    const profile = this.#opened.get(name) ?? new SiteProfile(name, this.#services)
    this.#opened.set(name, profile)
    return profile
  }
}

async function attachAgain(browser: DevToolsSession): Promise<DevToolsSession> {
  const { sessionId } = await browser.send('Target.attachToBrowserTarget')
  return browser.child(sessionId)
}
