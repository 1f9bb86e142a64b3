-- Indexes for the sorted lists and the counts of notes and history entries, in the trash and outside.
CREATE INDEX IF NOT EXISTS idx_notes_live_sort ON notes (COALESCE(updated_at, created_at) DESC)
  WHERE deleted_at IS NULL;
CREATE INDEX IF NOT EXISTS idx_notes_deleted_sort ON notes (deleted_at DESC) WHERE deleted_at IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_history_live_sort ON history (created_at DESC) WHERE deleted_at IS NULL;
CREATE INDEX IF NOT EXISTS idx_history_deleted_sort ON history (deleted_at DESC) WHERE deleted_at IS NOT NULL;
