-- Search index of the notes. Triggers can't update it: the application converts the HTML of a note to plain text.
CREATE VIRTUAL TABLE IF NOT EXISTS notes_fts USING fts5 (plain_text, session_id UNINDEXED, tokenize = 'trigram');
