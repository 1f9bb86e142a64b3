import type { Account, StoredPhrase, StoredPhraseGroup } from '../data/records'
import { Refusal } from '../http/refusal'

type Kind = 'phrase' | 'group'
type StoredOf<K extends Kind> = K extends 'phrase' ? StoredPhrase : StoredPhraseGroup
type Bookkeeping = 'deleted_at' | 'version' | 'seq'
export type Edit<K extends Kind> = Omit<StoredOf<K>, Bookkeeping>

/**
 * The phrases and groups of an account. Each change raises the record's version and gets the next `seq`
 * number of the account, so that other devices can request everything after the last number they know.
 * Deleted records stay as tombstones, so that the other devices learn of the deletion.
 */
export class PhraseLedger {
  constructor(
    private readonly account: Account,
    private readonly limit: number,
  ) {}

  put<K extends Kind>(kind: K, edit: Edit<K>, baseVersion: number | null): StoredOf<K> {
    const known = this.find(kind, edit.id)
    if (!known && baseVersion !== null) throw new Refusal(404, 'not_found', `No such ${kind}.`)
    if (known) requireVersion(kind, known, baseVersion)
    if (!known || known.deleted_at) this.requireRoom(kind)
    return this.keep(kind, { ...edit, deleted_at: null } as StoredOf<K>, known)
  }

  delete<K extends Kind>(kind: K, id: string, baseVersion: number): StoredOf<K> {
    const known = this.find(kind, id)
    if (!known) throw new Refusal(404, 'not_found', `No such ${kind}.`)
    requireVersion(kind, known, baseVersion)
    if (kind === 'group') this.releasePhrasesOf(id)
    const blank = kind === 'group' ? { name: '' } : { text: '' }
    return this.keep(kind, { ...known, ...blank, deleted_at: new Date().toISOString() }, known)
  }

  changesAfter(cursor: number, limit: number) {
    const { phrases, phraseGroups } = this.account
    const later = [...phrases, ...phraseGroups]
      .filter(({ seq }) => seq > cursor)
      .sort((a, b) => a.seq - b.seq)
    const end = later.slice(0, limit).at(-1)?.seq ?? cursor
    const isOnPage = ({ seq }: { seq: number }) => seq > cursor && seq <= end
    return {
      phrases: phrases.filter(isOnPage),
      groups: phraseGroups.filter(isOnPage),
      cursor: end,
      has_more: later.length > limit,
    }
  }

  private records<K extends Kind>(kind: K): StoredOf<K>[] {
    return (kind === 'phrase' ? this.account.phrases : this.account.phraseGroups) as StoredOf<K>[]
  }

  private find<K extends Kind>(kind: K, id: string): StoredOf<K> | undefined {
    return this.records(kind).find(record => record.id === id)
  }

  private keep<K extends Kind>(
    kind: K,
    record: Omit<StoredOf<K>, 'version' | 'seq'>,
    known: StoredOf<K> | undefined,
  ): StoredOf<K> {
    const records = this.records(kind)
    const next = { ...record, version: (known?.version ?? 0) + 1, seq: this.nextSequence() } as StoredOf<K>
    if (known) records[records.indexOf(known)] = next
    else records.push(next)
    return next
  }

  private releasePhrasesOf(group: string): void {
    for (const phrase of this.account.phrases.filter(({ group_id }) => group_id === group)) {
      this.keep('phrase', { ...phrase, group_id: null }, phrase)
    }
  }

  private nextSequence(): number {
    const { phrases, phraseGroups } = this.account
    return [...phrases, ...phraseGroups].reduce((highest, { seq }) => Math.max(highest, seq), 0) + 1
  }

  private requireRoom(kind: Kind): void {
    if (this.records(kind).filter(({ deleted_at }) => !deleted_at).length >= this.limit) {
      throw new Refusal(403, 'phrases_limit_reached', '云端常用语或分组数量已达上限')
    }
  }
}

function requireVersion(
  kind: Kind,
  known: StoredPhrase | StoredPhraseGroup,
  baseVersion: number | null,
): void {
  if (known.version === baseVersion) return
  throw new Refusal(409, 'version_conflict', `The ${kind} was changed elsewhere.`, { [kind]: known })
}
