-- Stores the last request for each to-do until the server has acknowledged it.
ALTER TABLE help_do_todos ADD COLUMN upload_json TEXT NOT NULL DEFAULT '{"phase":"idle"}' CHECK (
  (
    CASE json_extract(upload_json, '$.phase')
      WHEN 'idle' THEN json_type(upload_json, '$.request') IS NULL
      WHEN 'awaiting_ack' THEN
        write_phase IN ('create', 'update', 'delete', 'delete_unconfirmed')
        AND json_type(upload_json, '$.request.ticket') = 'text'
        AND json_extract(upload_json, '$.request.ticket') <> ''
        AND json_type(upload_json, '$.request.revision') = 'integer'
        AND json_extract(upload_json, '$.request.revision') BETWEEN 1 AND local_revision
        AND json_extract(upload_json, '$.request.todo.id') = id
        AND CASE json_extract(upload_json, '$.request.operation')
          WHEN 'create' THEN TRUE
          WHEN 'delete_unconfirmed' THEN TRUE
          WHEN 'update' THEN json_type(upload_json, '$.request.base') = 'object'
          WHEN 'delete' THEN json_type(upload_json, '$.request.base') = 'object'
          WHEN 'cancel_create' THEN
            write_phase = 'delete_unconfirmed'
            AND json_extract(upload_json, '$.request.todo.state') = 'done'
            AND json_type(upload_json, '$.request.todo.remind_at') = 'null'
        END
    END
  ) IS TRUE
);

-- An earlier write may have reached the server already, so each counts as sent. A to-do deleted before the
-- server confirmed it is sent as a completed one without reminder: a late creation can't bring it back.
UPDATE help_do_todos
SET upload_json = json_object(
  'phase', 'awaiting_ack',
  'request', json_object(
    'ticket', lower(hex(randomblob(16))),
    'operation', iif(write_phase = 'delete_unconfirmed', 'cancel_create', write_phase),
    'revision', local_revision,
    'todo', json(
      iif(
        write_phase = 'delete_unconfirmed',
        json_set(
          record_json,
          '$.state', 'done',
          '$.completed', json('true'),
          '$.deleted_at', NULL,
          '$.remind_at', NULL
        ),
        record_json
      )
    ),
    'base', json(COALESCE(json_extract(write_json, '$.base'), 'null'))
  )
)
WHERE write_phase IN ('create', 'update', 'delete', 'delete_unconfirmed');
