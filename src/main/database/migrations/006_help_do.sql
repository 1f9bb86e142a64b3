CREATE TABLE help_do_accounts (
  owner TEXT PRIMARY KEY,
  cursor INTEGER NOT NULL DEFAULT 0,
  usage_json TEXT,
  request_json TEXT
);

CREATE TABLE help_do_todos (
  owner TEXT NOT NULL REFERENCES help_do_accounts (owner) ON DELETE CASCADE,
  id TEXT NOT NULL,
  record_json TEXT NOT NULL,
  base_json TEXT,
  pending TEXT CHECK (pending IN ('put', 'delete')),
  notified_at TEXT,
  PRIMARY KEY (owner, id)
);
CREATE INDEX help_do_outbox ON help_do_todos (owner) WHERE pending IS NOT NULL;
CREATE INDEX help_do_reminders ON help_do_todos (owner, json_extract(record_json, '$.remind_at'))
  WHERE json_extract(record_json, '$.deleted_at') IS NULL AND json_extract(record_json, '$.completed') = 0;
