-- Gives every to-do a state, and a phase each to its unsent change and its reminder. An account gets a phase for
-- its request to infer to-dos from a text.
-- A check whose value is NULL would pass: the checks compare with IS, which never gives NULL.
CREATE TABLE help_do_accounts_next (
  owner TEXT PRIMARY KEY,
  cursor INTEGER NOT NULL DEFAULT 0,
  usage_json TEXT,
  access_phase TEXT NOT NULL DEFAULT 'unverified' CHECK (access_phase IN ('unverified', 'granted', 'denied')),
  inference_json TEXT NOT NULL DEFAULT '{"phase":"idle"}',
  inference_phase TEXT NOT NULL GENERATED ALWAYS AS (json_extract(inference_json, '$.phase')) VIRTUAL
    CHECK (inference_phase IN ('idle', 'running', 'retryable')),
  CHECK (
    CASE inference_phase
      WHEN 'idle' THEN json_type(inference_json, '$.request') IS NULL
      ELSE json_type(inference_json, '$.request') IS 'object'
    END
  ),
  CHECK ((inference_phase = 'running') = (json_type(inference_json, '$.attempt') IS 'text'))
);

INSERT INTO help_do_accounts_next (owner, cursor, usage_json, inference_json)
SELECT
  owner,
  cursor,
  usage_json,
  CASE
    WHEN request_json IS NULL THEN '{"phase":"idle"}'
    ELSE json_object('phase', 'retryable', 'request', json(request_json))
  END
FROM help_do_accounts;

CREATE TABLE help_do_todos_next (
  owner TEXT NOT NULL REFERENCES help_do_accounts_next (owner) ON DELETE CASCADE,
  id TEXT NOT NULL,
  record_json TEXT NOT NULL CHECK ((json_extract(record_json, '$.state') IN ('open', 'done', 'deleted')) IS TRUE),
  local_revision INTEGER NOT NULL DEFAULT 1 CHECK (local_revision > 0),
  write_json TEXT NOT NULL,
  write_phase TEXT NOT NULL GENERATED ALWAYS AS (json_extract(write_json, '$.phase')) VIRTUAL
    CHECK (write_phase IN ('synced', 'create', 'update', 'delete', 'delete_unconfirmed', 'conflict')),
  reminder_json TEXT NOT NULL,
  reminder_phase TEXT NOT NULL GENERATED ALWAYS AS (json_extract(reminder_json, '$.phase')) VIRTUAL
    CHECK (reminder_phase IN ('disabled', 'scheduled', 'delivering', 'shown', 'retry_wait')),
  PRIMARY KEY (owner, id),
  CHECK (
    json_type(record_json, '$.deleted_at')
    IS CASE json_extract(record_json, '$.state') WHEN 'deleted' THEN 'text' ELSE 'null' END
  ),
  CHECK (
    json_type(record_json, '$.completed')
    IS CASE json_extract(record_json, '$.state') WHEN 'done' THEN 'true' ELSE 'false' END
  ),
  CHECK (write_phase NOT IN ('update', 'delete') OR json_type(write_json, '$.base') IS 'object'),
  CHECK (
    write_phase <> 'conflict'
    OR (
      json_type(write_json, '$.remote') IS 'object'
      AND json_type(write_json, '$.edits') IS 'object'
      AND (json_extract(write_json, '$.intent') IN ('update', 'delete')) IS TRUE
    )
  ),
  CHECK (reminder_phase = 'disabled' OR json_type(reminder_json, '$.at') IS 'text'),
  CHECK ((reminder_phase = 'delivering') = (json_type(reminder_json, '$.attempt') IS 'text')),
  CHECK ((reminder_phase = 'retry_wait') = (json_type(reminder_json, '$.retryAt') IS 'text')),
  CHECK (
    write_phase NOT IN ('delete', 'delete_unconfirmed') OR json_extract(record_json, '$.state') = 'deleted'
  ),
  CHECK (write_phase NOT IN ('create', 'update') OR json_extract(record_json, '$.state') <> 'deleted')
);

-- `previous` is what the server last had: the base of an edit, else the record itself.
WITH documents AS (
  SELECT
    *,
    COALESCE(base_json, record_json) AS previous,
    json_extract(record_json, '$.version') AS version,
    json_extract(record_json, '$.deleted_at') AS deleted_at,
    json_extract(record_json, '$.remind_at') AS remind_at
  FROM help_do_todos
),
lifecycles AS (
  SELECT
    *,
    CASE
      WHEN deleted_at IS NOT NULL THEN 'deleted'
      WHEN json_extract(record_json, '$.completed') THEN 'done'
      ELSE 'open'
    END AS state,
    CASE
      WHEN json_extract(previous, '$.deleted_at') IS NOT NULL THEN 'deleted'
      WHEN json_extract(previous, '$.completed') THEN 'done'
      ELSE 'open'
    END AS previous_state
  FROM documents
)
INSERT INTO help_do_todos_next (owner, id, record_json, write_json, reminder_json)
SELECT
  owner,
  id,
  json_set(
    record_json,
    '$.state', state,
    '$.completed', json(iif(state = 'done', 'true', 'false')),
    '$.deleted_at', deleted_at
  ),
  CASE
    WHEN pending IS NULL THEN json_object('phase', 'synced')
    WHEN pending = 'put' AND version = 0 THEN json_object('phase', 'create')
    WHEN pending = 'delete' AND version = 0 THEN json_object('phase', 'delete_unconfirmed')
    ELSE json_object(
      'phase', iif(pending = 'put', 'update', 'delete'),
      'base', json(
        json_set(
          previous,
          '$.state', previous_state,
          '$.completed', json(iif(previous_state = 'done', 'true', 'false'))
        )
      )
    )
  END,
  CASE
    WHEN state <> 'open' OR remind_at IS NULL THEN json_object('phase', 'disabled', 'lastShown', notified_at)
    WHEN remind_at = notified_at THEN json_object('phase', 'shown', 'at', notified_at, 'lastShown', notified_at)
    ELSE json_object('phase', 'scheduled', 'at', remind_at, 'lastShown', notified_at)
  END
FROM lifecycles;

-- Drop the to-dos first: dropping their accounts would delete them one by one.
DROP TABLE help_do_todos;
DROP TABLE help_do_accounts;
ALTER TABLE help_do_accounts_next RENAME TO help_do_accounts;
ALTER TABLE help_do_todos_next RENAME TO help_do_todos;

CREATE INDEX help_do_outbox ON help_do_todos (owner, write_phase);
CREATE INDEX help_do_reminders ON help_do_todos (owner, json_extract(reminder_json, '$.at'))
  WHERE reminder_phase = 'scheduled';
CREATE INDEX help_do_reminder_retries ON help_do_todos (owner, json_extract(reminder_json, '$.retryAt'))
  WHERE reminder_phase = 'retry_wait';
