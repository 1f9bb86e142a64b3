// A program for a thread, which has none of the application's modules: it gets the place of the database's.
const { workerData } = require('node:worker_threads')

const { sqlite, file, isAtWork } = workerData
let db
try {
  db = require(sqlite)(file, { fileMustExist: true })
  // Others go on writing meanwhile, and that is brought over as well: what follows would make them wait for the disk.
  for (let pages = -1, before; pages !== before; ) {
    before = pages
    pages = db.pragma('wal_checkpoint(PASSIVE)')[0].log
  }
  db.pragma('wal_checkpoint(TRUNCATE)')
  // Whoever writes first into an empty log waits, too. So that is done here, and changes nothing: on a page that is always
  // the same, since a backup may hold this log beside the file as it was before. SQLite keeps it for the search index alone.
  db.unsafeMode()
  const step = db.prepare(`UPDATE notes_fts_config SET v = v + ? WHERE k = 'secure-delete'`)
  db.transaction(() => {
    for (const change of [1, -1]) step.run(change)
  }).immediate()
} finally {
  // Also after a failure nobody may meet the files while they are still open here.
  db?.close()
  Atomics.store(isAtWork, 0, 0)
  Atomics.notify(isAtWork, 0)
}
