import type { Database } from 'better-sqlite3'

export const NOTES = 10_000
export const NOTE_LENGTH = 2_000
export const ENTRIES = 5_000
export const FILLED = `with ${NOTES} notes of ${NOTE_LENGTH} characters and ${ENTRIES} history entries`

const TEXT = 'We meet at three, and somebody brings the figures. '
  .repeat(NOTE_LENGTH / 50)
  .slice(0, NOTE_LENGTH)

/**
 * Fills a database with years of notes and dictations, and with phrases if wished. Each of them contains a
 * word of its own, see `ownWord`.
 */
export function fillAccount(db: Database, { notes = NOTES, entries = ENTRIES, phrases = 0 } = {}): void {
  const note = db.prepare('INSERT INTO notes (session_id, created_at, final_text) VALUES (?, ?, ?)')
  const entry = db.prepare('INSERT INTO history (session_id, created_at, payload_json) VALUES (?, ?, ?)')
  const phrase = db.prepare(
    'INSERT INTO phrases (id, text, sort_order, created_at, updated_at, version) VALUES (?, ?, ?, ?, ?, 1)',
  )
  const id = (kind: string, index: number) => `${kind}-0000-0000-0000-${String(index).padStart(12, '0')}`
  db.transaction(() => {
    for (let index = 0; index < notes; index++) {
      note.run(
        id('11111111', index),
        new Date(index * 1000).toISOString(),
        `<p>${ownWord(index)} ${TEXT}</p>`,
      )
    }
    for (let index = 0; index < entries; index++) {
      const text = `${ownWord(index)} ${TEXT.slice(0, 280)}`
      const spoken = { rawText: text, finalText: text }
      const sessionId = id('22222222', index)
      const createdAt = new Date(index * 1000).toISOString()
      const stored = { sessionId, createdAt, target: {}, state: 'done', model: '', ...spoken }
      entry.run(sessionId, createdAt, JSON.stringify(stored))
    }
    for (let index = 0; index < phrases; index++) {
      const createdAt = new Date(index * 1000).toISOString()
      phrase.run(id('33333333', index), `${ownWord(index)} ${TEXT.slice(0, 50)}`, index, createdAt, createdAt)
    }
  })()
}

/**
 * A word that only the note, dictation and phrase with this number contain. No two of these words have many
 * letters in common.
 */
export const ownWord = (index: number) => ((index * 2_654_435_761) % 2 ** 32).toString(36).padStart(7, 'x')
