-- Finds a note's row in the full-text table without scanning it.
CREATE TABLE note_fts_rows (
  session_id TEXT PRIMARY KEY,
  fts_rowid INTEGER NOT NULL UNIQUE
);
INSERT INTO note_fts_rows (session_id, fts_rowid)
SELECT session_id, MIN(rowid) FROM notes_fts GROUP BY session_id;
