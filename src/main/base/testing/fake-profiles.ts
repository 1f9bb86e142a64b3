import type { FrameScript, Profile, Profiles, RequestFilter } from '#desktop/contract'

export class FakeProfile implements Profile {
  readonly name: string
  filter: RequestFilter | null = null
  frameScripts: FrameScript[] = []
  timesCleared = 0

  constructor(name: string) {
    this.name = name
  }

  filterRequests(filter: RequestFilter | null): void {
    this.filter = filter
  }
  addFrameScript(script: FrameScript): () => void {
    this.frameScripts = [...this.frameScripts, script]
    return () => {
      this.frameScripts = this.frameScripts.filter(other => other !== script)
    }
  }
  async clear(): Promise<void> {
    this.timesCleared += 1
  }
}

export class FakeProfiles implements Profiles {
  readonly opened = new Map<string, FakeProfile>()

  open(name: string): FakeProfile {
    const profile = this.opened.get(name) ?? new FakeProfile(name)
    this.opened.set(name, profile)
    return profile
  }
}
