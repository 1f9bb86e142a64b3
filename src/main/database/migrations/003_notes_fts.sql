-- The text is a note's HTML turned into plain text by the program, so no trigger can keep this table.
CREATE VIRTUAL TABLE IF NOT EXISTS notes_fts USING fts5 (plain_text, session_id UNINDEXED, tokenize = 'trigram');
