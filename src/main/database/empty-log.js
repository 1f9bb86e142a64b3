// A program for a thread, which has none of the application's modules: it gets the place of the database's.
const { workerData } = require('node:worker_threads')

const { sqlite, file, isAtWork } = workerData
let db
try {
  db = require(sqlite)(file, { fileMustExist: true })
  // A write that changes nothing. It always touches the same page, which only the search index uses: a backup may hold this
  // log beside an older copy of the file.
  const step = db.unsafeMode().prepare(`UPDATE notes_fts_config SET v = v + ? WHERE k = 'secure-delete'`)
  const beginLog = db.transaction(() => {
    for (const change of [1, -1]) step.run(change)
  }).immediate
  // Also brings over what the application writes meanwhile: the next checkpoint would make it wait for the disk.
  for (let pages = -1, before; pages !== before; ) {
    before = pages
    pages = db.pragma('wal_checkpoint(PASSIVE)')[0].log
  }
  const [{ busy }] = db.pragma('wal_checkpoint(TRUNCATE)')
  if (!busy) {
    // The first write into an empty log flushes the log's head, for which the application would wait. So the thread does
    // that write, and without the flush, since it locks the application out. SQLite flushes in case a new log overwrites an
    // old one, but this file has just been truncated.
    db.pragma('synchronous = OFF')
    beginLog()
  }
} finally {
  // Also after a failure nobody may meet the files while they are still open here.
  db?.close()
  Atomics.store(isAtWork, 0, 0)
  Atomics.notify(isAtWork, 0)
}
