CREATE TABLE IF NOT EXISTS folders (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  created_at TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS notes (
  session_id TEXT PRIMARY KEY,
  created_at TEXT NOT NULL,
  updated_at TEXT,
  raw_text TEXT NOT NULL DEFAULT '',
  final_text TEXT NOT NULL DEFAULT '',
  has_audio INTEGER NOT NULL DEFAULT 1,
  color_tag TEXT NOT NULL DEFAULT 'blue',
  folder_id TEXT REFERENCES folders (id) ON DELETE SET NULL,
  deleted_at TEXT,
  recording_deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_notes_updated_at ON notes (updated_at, created_at);
CREATE INDEX IF NOT EXISTS idx_notes_folder ON notes (folder_id) WHERE deleted_at IS NULL;
CREATE INDEX IF NOT EXISTS idx_notes_deleted ON notes (deleted_at) WHERE deleted_at IS NOT NULL;

CREATE TABLE IF NOT EXISTS attachments (
  id TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES notes (session_id) ON DELETE CASCADE,
  kind TEXT NOT NULL,
  file_name TEXT NOT NULL,
  file_path TEXT NOT NULL,
  mime_type TEXT NOT NULL DEFAULT 'application/octet-stream',
  size_bytes INTEGER,
  width INTEGER,
  height INTEGER,
  created_at TEXT NOT NULL,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_attachments_session ON attachments (session_id);
CREATE INDEX IF NOT EXISTS idx_attachments_deleted ON attachments (deleted_at) WHERE deleted_at IS NOT NULL;

CREATE TABLE IF NOT EXISTS history (
  session_id TEXT PRIMARY KEY,
  created_at TEXT NOT NULL,
  payload_json TEXT NOT NULL,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_history_created ON history (created_at);
CREATE INDEX IF NOT EXISTS idx_history_deleted ON history (deleted_at) WHERE deleted_at IS NOT NULL;
