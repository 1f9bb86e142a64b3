CREATE TABLE IF NOT EXISTS phrase_groups (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL DEFAULT '',
  sort_order REAL NOT NULL DEFAULT 0.0,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  deleted_at TEXT,
  version INTEGER,
  seq INTEGER NOT NULL DEFAULT 0,
  pending_op TEXT
);
CREATE INDEX IF NOT EXISTS idx_phrase_groups_live ON phrase_groups (sort_order ASC, created_at ASC, id ASC)
  WHERE deleted_at IS NULL;
CREATE INDEX IF NOT EXISTS idx_phrase_groups_pending ON phrase_groups (pending_op) WHERE pending_op IS NOT NULL;

-- A phrase may arrive before its group, so group_id has no foreign key.
CREATE TABLE IF NOT EXISTS phrases (
  id TEXT PRIMARY KEY,
  group_id TEXT,
  text TEXT NOT NULL DEFAULT '',
  shortcut TEXT,
  is_pinned INTEGER NOT NULL DEFAULT 0,
  sort_order REAL NOT NULL DEFAULT 0.0,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  deleted_at TEXT,
  version INTEGER,
  seq INTEGER NOT NULL DEFAULT 0,
  pending_op TEXT
);
CREATE INDEX IF NOT EXISTS idx_phrases_live ON phrases (is_pinned DESC, sort_order ASC, created_at DESC, id ASC)
  WHERE deleted_at IS NULL;
CREATE INDEX IF NOT EXISTS idx_phrases_group ON phrases (group_id) WHERE deleted_at IS NULL;
CREATE INDEX IF NOT EXISTS idx_phrases_pending ON phrases (pending_op) WHERE pending_op IS NOT NULL;

CREATE TABLE IF NOT EXISTS phrases_sync_meta (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  account_email TEXT,
  cursor INTEGER NOT NULL DEFAULT 0,
  last_synced_at TEXT
);
