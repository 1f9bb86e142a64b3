import { Refusal } from '../http/refusal'

/** Limits how often an action is tried within a span of time, for each e-mail address or other key. */
export class RateLimit {
  private readonly attempts = new Map<string, number[]>()

  constructor(
    private readonly limit: number,
    private readonly spanMs: number,
    private readonly code: string,
  ) {}

  check(key: string): void {
    const recent = this.recent(key)
    if (recent.length < this.limit) return
    const wait = Math.ceil((recent[0]! + this.spanMs - Date.now()) / 1000)
    throw new Refusal(429, this.code, 'Too many attempts. Please wait.', { retry_after_sec: wait })
  }

  count(key: string): void {
    this.attempts.set(key, [...this.recent(key), Date.now()])
  }

  forget(key: string): void {
    this.attempts.delete(key)
  }

  private recent(key: string): number[] {
    const recent = (this.attempts.get(key) ?? []).filter(time => time > Date.now() - this.spanMs)
    if (recent.length === 0) this.attempts.delete(key)
    return recent
  }
}
