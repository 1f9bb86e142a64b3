import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { vi } from 'vitest'
import type { RequestAnswer, RequestArguments, RequestKey } from '#shared/ipc/contract'
import { setDemoWorkspace } from '../../base/demo-state'
import { type Host, initHost } from '../../base/host'
import { installFakeDesktop } from '../../base/testing/fake-desktop'
import { createAccount } from '..'

interface SignIn {
  email: string
  tokens: { access_token: string; refresh_token: string }
}

/** The account of one installed application: its files outlast `restart`, as those of a user do. */
export class TestInstallation {
  readonly #backend: { url: string }
  readonly #deviceId: string
  readonly folder: string
  readonly events = {
    signedIn: vi.fn(),
    signingOut: vi.fn(),
    hasUnsentEdits: vi.fn(async () => false),
    hasAccountData: vi.fn(async () => false),
    accountReplaced: vi.fn(),
    signedOut: vi.fn(),
    accountRefreshed: vi.fn(),
  }
  readonly host = { broadcastSnapshot: vi.fn(async () => {}), cancelSession: vi.fn(async () => {}) }
  desktop!: ReturnType<typeof installFakeDesktop>
  account!: ReturnType<typeof createAccount>

  private constructor(backend: { url: string }, folder: string, deviceId: string) {
    this.#backend = backend
    this.#deviceId = deviceId
    this.folder = folder
    this.restart()
  }

  static async create(backend: { url: string }, deviceId = 'laptop'): Promise<TestInstallation> {
    return new TestInstallation(backend, await mkdtemp(path.join(tmpdir(), 'nuvra-account-')), deviceId)
  }

  restart({ isPackaged = true } = {}): void {
    this.desktop = installFakeDesktop()
    this.desktop.app.folders = this.folder
    this.desktop.app.isPackaged = isPackaged
    this.account = createAccount({
      desktop: this.desktop,
      readDeviceId: async () => this.#deviceId,
      events: this.events,
      apiOrigin: this.#backend.url,
    })
    initHost({ ...this.host, ...this.account.feature.host } as unknown as Host)
  }

  /** What a page would get for its request. */
  async ask<Key extends RequestKey>(key: Key, ...args: RequestArguments<Key>): Promise<RequestAnswer<Key>> {
    const handler = this.account.feature.requests?.[key] as unknown as (...args: unknown[]) => never
    return handler(null, ...args)
  }

  /** Takes over a sign-in that was made elsewhere, and tells nobody. */
  async signIn({ email, tokens }: SignIn): Promise<void> {
    const { access_token: accessToken, refresh_token: refreshToken } = tokens
    await this.account.store.write({ accessToken, refreshToken, email })
  }

  authState() {
    return this.account.feature.host!.buildAuthState!()
  }

  async remove(): Promise<void> {
    await this.account.feature.shutDown!({} as never)
    // Answers that come from now on are dropped and can't write any more.
    setDemoWorkspace(null)
    await this.account.feature.flush!()
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
