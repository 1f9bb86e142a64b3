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

/** The account feature of one installed application. Its files survive `restart`, as a real user's do. */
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

  /** Sends a request as a page would, and returns the answer. */
  async ask<Key extends RequestKey>(key: Key, ...args: RequestArguments<Key>): Promise<RequestAnswer<Key>> {
    const handler = this.account.feature.requests?.[key] as unknown as (...args: unknown[]) => never
    return handler(null, ...args)
  }

  /** Stores the tokens of a sign-in that was made elsewhere, without telling the features. */
  async signIn({ email, tokens }: SignIn): Promise<void> {
    const { access_token: accessToken, refresh_token: refreshToken } = tokens
    await this.account.store.write({ accessToken, refreshToken, email })
  }

  authState() {
    return this.account.feature.host!.buildAuthState!()
  }

  async remove(): Promise<void> {
    await this.account.feature.shutDown!({} as never)
    // Changes the demo revision, so that running jobs drop their results and write no more files.
    setDemoWorkspace(null)
    await this.account.feature.flush!()
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
