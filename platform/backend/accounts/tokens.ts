import { createHmac, randomUUID, timingSafeEqual } from 'node:crypto'

/** What a token permits, and for which account, if it belongs to one. The token contains these fields. */
export type Claims =
  | { kind: 'access'; account: string; signIn: string; turn: number }
  | { kind: 'refresh'; account: string; signIn: string; turn: number }
  | { kind: 'speech'; account: string; signIn: string; session_id: string }
  | { kind: 'human'; action: string }
  | { kind: 'verify' | 'reset'; account: string }

type Kind = Claims['kind']
type ClaimsOf<K extends Kind> = Extract<Claims, { kind: K }>
type Reading<K extends Kind> = { claims: ClaimsOf<K>; expired: boolean }

/** Issues and reads signed tokens in the format of JSON Web Tokens. */
export class Tokens {
  private readonly used = new Set<string>()

  constructor(private readonly secret: string) {}

  /** Issues a token, which never expires if `seconds` is missing. */
  issue(claims: Claims, seconds?: number): { token: string; expiresAt: string | null } {
    const expires = seconds === undefined ? null : new Date(Date.now() + seconds * 1000)
    const exp = expires ? expires.getTime() / 1000 : undefined
    const content = `${encode({ alg: 'HS256' })}.${encode({ ...claims, exp, jti: randomUUID() })}`
    return { token: `${content}.${this.sign(content)}`, expiresAt: expires?.toISOString() ?? null }
  }

  /**
   * Returns the claims of a token, even of an expired one. `null` if this back end didn't issue it for this
   * use.
   */
  read<K extends Kind>(kind: K, token: string): Reading<K> | null {
    const end = token.lastIndexOf('.')
    const signature = Buffer.from(this.sign(token.slice(0, end)))
    const given = Buffer.from(token.slice(end + 1))
    if (signature.length !== given.length || !timingSafeEqual(signature, given)) return null
    const claims = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())
    return claims.kind === kind ? { claims, expired: claims.exp * 1000 <= Date.now() } : null
  }

  /** Reads a token that works only once. `null` when it is invalid, has expired or was used before. */
  readOnce<K extends Kind>(kind: K, token: string): ClaimsOf<K> | null {
    const reading = this.read(kind, token)
    if (!reading || reading.expired || this.used.has(token)) return null
    this.used.add(token)
    return reading.claims
  }

  /** Lets a token be used again, because the action that it was used for has failed. */
  giveBack(token: string): void {
    this.used.delete(token)
  }

  private sign(content: string): string {
    return createHmac('sha256', this.secret).update(content).digest('base64url')
  }
}

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')
