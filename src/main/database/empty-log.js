// Worker thread that transfers SQLite's write-ahead log into the database file and empties the log. It can't
// import modules of the application, so it gets the path of the SQLite package.
const { workerData } = require('node:worker_threads')

const { sqlite, file, isAtWork } = workerData
let db
try {
  db = require(sqlite)(file, { fileMustExist: true })
  // Begins a new log with two writes that cancel each other out. They only touch one page, of the search
  // index: a backup can contain this log beside an older copy of the file, and has to stay consistent.
  const step = db.unsafeMode().prepare(`UPDATE notes_fts_config SET v = v + ? WHERE k = 'secure-delete'`)
  const beginLog = db.transaction(() => {
    for (const change of [1, -1]) step.run(change)
  }).immediate
  // Transfer the log until the application has added nothing meanwhile. The next checkpoint makes the
  // application wait for the disk, so it must have little left to transfer.
  for (let pages = -1, before; pages !== before; ) {
    before = pages
    pages = db.pragma('wal_checkpoint(PASSIVE)')[0].log
  }
  const [{ busy }] = db.pragma('wal_checkpoint(TRUNCATE)')
  if (!busy) {
    // The first write into an empty log flushes the header of the log, and the application would have to wait
    // for that. So this thread makes the first write, and without the flush, because the write locks the
    // application out. SQLite only flushes in case a new log overwrites an old one, but this file has just
    // been truncated.
    db.pragma('synchronous = OFF')
    beginLog()
  }
} finally {
  // Close the files before the main thread is notified, even after a failure: it may replace them next.
  db?.close()
  Atomics.store(isAtWork, 0, 0)
  Atomics.notify(isAtWork, 0)
}
