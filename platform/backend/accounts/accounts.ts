import { randomUUID } from 'node:crypto'
import type { Account, SignIn } from '../data/records'
import type { Store } from '../data/store'
import { Refusal } from '../http/refusal'
import type { Call, Handler, Reply } from '../http/routes'
import type { BackendSettings } from '../settings'
import { hashPassword, isPasswordOf } from './passwords'
import { RateLimit } from './rate-limit'
import type { Claims, Tokens } from './tokens'

export type Device = { deviceId: string; platform: string; appVersion: string }
export type Caller = { account: Account; signIn: SignIn }

export type TokenPair = {
  access_token: string
  refresh_token: string
  access_expires_at: string | null
  refresh_expires_at: string | null
}

const MINUTE = 60_000

export class Accounts {
  private readonly failedSignIns = new RateLimit(10, 5 * MINUTE, 'rate_limited')
  private readonly signOutListeners = new Set<(signIn: string) => void>()

  constructor(
    private readonly store: Store,
    private readonly tokens: Tokens,
    private readonly settings: BackendSettings,
  ) {}

  /** Calls the listener with the id of each sign-in that ends, so that its connections can be closed. */
  onSignedOut(listener: (signIn: string) => void): void {
    this.signOutListeners.add(listener)
  }

  find(email: string): Account | undefined {
    const wanted = email.trim().toLowerCase()
    return this.store.data.accounts.find(account => account.email.toLowerCase() === wanted)
  }

  byId(id: string): Account | undefined {
    return this.store.data.accounts.find(account => account.id === id)
  }

  async register(email: string, password: string): Promise<Account> {
    this.requireFree(email)
    const passwordHash = await hashPassword(password)
    return this.store.change(() => {
      // Check again: the address may have been registered while the password was hashed.
      this.requireFree(email)
      const account = newAccount(email, passwordHash, this.settings.verification === 'at-once')
      this.store.data.accounts.push(account)
      return account
    })
  }

  async authenticate(email: string, password: string): Promise<Account> {
    const key = email.toLowerCase()
    this.failedSignIns.check(key)
    // Count the sign-in as failed before the slow password check, or parallel guesses would pass the limit.
    this.failedSignIns.count(key)
    const account = this.find(email)
    if (!account || !(await isPasswordOf(account.passwordHash, password))) {
      throw new Refusal(401, 'invalid_credentials', 'The address or the password is wrong.')
    }
    this.failedSignIns.forget(key)
    requireVerified(account)
    return account
  }

  async changePassword(account: Account, password: string): Promise<void> {
    const passwordHash = await hashPassword(password)
    const ended = await this.store.change(() => {
      account.passwordHash = passwordHash
      return account.signIns.splice(0)
    })
    // Reset the count of failed sign-ins: they were guesses at the old password.
    this.failedSignIns.forget(account.email.toLowerCase())
    this.tellSignedOut(ended)
  }

  /** Signs a device in to an account. This ends the device's previous sign-in to the same account. */
  async signIn(account: Account, device: Device): Promise<TokenPair> {
    const now = new Date().toISOString()
    const signIn = {
      id: randomUUID(),
      ...device,
      createdAt: now,
      lastSeenAt: now,
      turn: 0,
      isTurnConfirmed: true,
      revoked: false,
    }
    const replaced = await this.store.change(() => {
      const old = account.signIns.filter(({ deviceId }) => deviceId === device.deviceId)
      account.signIns = [...account.signIns.filter(other => !old.includes(other)), signIn]
      return old
    })
    this.tellSignedOut(replaced)
    return this.pairFor(account, signIn)
  }

  /**
   * Replaces the tokens of a sign-in. It never expires: after a long break, or a start with a wrong clock, the
   * user would need the password of an account that exists only on this computer. So this accepts the refresh
   * tokens of earlier versions, too, which did expire.
   */
  async refresh(refreshToken: string): Promise<TokenPair> {
    const reading = this.tokens.read('refresh', refreshToken)
    if (!reading) throw new Refusal(401, 'invalid_token', 'This refresh token is not valid.')
    return this.store.change(() => {
      const { account, signIn } = this.callerOf(reading.claims)
      const isRepeated = reading.claims.turn === signIn.turn - 1 && !signIn.isTurnConfirmed
      if (reading.claims.turn !== signIn.turn && !isRepeated) {
        throw new Refusal(401, 'refresh_revoked', 'This refresh token was used before.')
      }
      requireVerified(account)
      if (!isRepeated) signIn.turn++
      signIn.isTurnConfirmed = false
      return this.pairFor(account, signIn)
    })
  }

  async signOut(refreshToken: string): Promise<void> {
    const reading = this.tokens.read('refresh', refreshToken)
    const account = reading && this.byId(reading.claims.account)
    if (!account) return
    const ended = await this.store.change(() => {
      const signIn = account.signIns.findIndex(({ id }) => id === reading.claims.signIn)
      return signIn < 0 ? [] : account.signIns.splice(signIn, 1)
    })
    this.tellSignedOut(ended)
  }

  async signOutDevice(account: Account, deviceId: string): Promise<void> {
    const ended = await this.store.change(() => {
      const signIn = account.signIns.find(candidate => candidate.deviceId === deviceId && !candidate.revoked)
      if (!signIn) throw new Refusal(404, 'device_not_found', 'No such device is signed in.')
      signIn.revoked = true
      return signIn
    })
    this.tellSignedOut([ended])
  }

  /** The account and sign-in that a token belongs to. Throws when the sign-in has ended or was revoked. */
  callerOf(claims: Extract<Claims, { signIn: string }>): Caller {
    const account = this.byId(claims.account)
    const signIn = account?.signIns.find(({ id }) => id === claims.signIn)
    if (!account || !signIn) throw new Refusal(401, 'session_expired', 'This sign-in has ended.')
    if (signIn.revoked) throw new Refusal(401, 'device_revoked', 'This device was signed out.')
    return { account, signIn }
  }

  /** Wraps a handler so that it answers only requests with a valid access token. */
  authorised(handler: (call: Call, caller: Caller) => Reply | Promise<Reply>): Handler {
    return call => handler(call, this.identify(call))
  }

  private identify({ headers }: Call): Caller {
    const token = headers.authorization?.replace(/^Bearer /, '') ?? ''
    const reading = this.tokens.read('access', token)
    if (!reading) throw new Refusal(401, 'invalid_token', 'Please sign in.')
    const caller = this.callerOf(reading.claims)
    if (reading.expired) throw new Refusal(401, 'unauthorized', 'The access token has expired.')
    if (!isSameDevice(headers['x-device-id'], caller.signIn.deviceId)) {
      throw new Refusal(403, 'device_mismatch', 'The sign-in belongs to another device.')
    }
    caller.signIn.lastSeenAt = new Date().toISOString()
    if (reading.claims.turn === caller.signIn.turn) caller.signIn.isTurnConfirmed = true
    return caller
  }

  private requireFree(email: string): void {
    if (this.find(email)) throw new Refusal(409, 'email_exists', 'This address has an account already.')
  }

  private tellSignedOut(ended: SignIn[]): void {
    for (const { id } of ended) for (const tell of this.signOutListeners) tell(id)
  }

  private pairFor(account: Account, signIn: SignIn): TokenPair {
    const who = { account: account.id, signIn: signIn.id, turn: signIn.turn }
    const access = this.tokens.issue({ kind: 'access', ...who }, this.settings.accessTokenSeconds)
    const refresh = this.tokens.issue({ kind: 'refresh', ...who })
    return {
      access_token: access.token,
      refresh_token: refresh.token,
      access_expires_at: access.expiresAt,
      refresh_expires_at: refresh.expiresAt,
    }
  }
}

export function requireVerified(account: Account): void {
  if (!account.verified) throw new Refusal(403, 'email_not_verified', 'Email not verified.')
}

/** Compares device ids. An application sends "unknown" until it knows its own, so "unknown" matches all. */
const isSameDevice = (given: unknown, known: string) =>
  given === known || given === 'unknown' || (known === 'unknown' && given !== undefined)

function newAccount(email: string, passwordHash: string, verified: boolean): Account {
  return {
    id: randomUUID(),
    email,
    passwordHash,
    verified,
    displayName: null,
    createdAt: new Date().toISOString(),
    signIns: [],
    dictations: [],
    dictionary: [],
    style: { style_influences: '', additional_context: '', is_enabled: true, updated_at: null },
    scenes: { favorite_scene_ids: [], active_scene_id: 'general' },
    phrases: [],
    phraseGroups: [],
    conversations: [],
    memory: { memory: '', is_enabled: true, updated_at: null },
  }
}
