// Colours of notes, for pages and the main process. Importing them doesn't load the validation library.

export const NOTE_COLOR_TAGS = ['blue', 'red', 'green', 'yellow', 'purple'] as const
export type NoteColorTag = (typeof NOTE_COLOR_TAGS)[number]

/** Colours of a note's dot, and of the glow around it while the note is selected. */
export const NOTE_COLOR_STYLES: Record<NoteColorTag, { dot: string; glow: string }> = {
  blue: { dot: '#007aff', glow: 'rgba(0, 122, 255, 0.65)' },
  red: { dot: '#ff3b30', glow: 'rgba(255, 59, 48, 0.65)' },
  green: { dot: '#34c759', glow: 'rgba(52, 199, 89, 0.65)' },
  yellow: { dot: '#ffcc00', glow: 'rgba(255, 204, 0, 0.65)' },
  purple: { dot: '#af52de', glow: 'rgba(175, 82, 222, 0.65)' },
}

export const NOTE_COLOR_FILTERS = ['all', ...NOTE_COLOR_TAGS] as const
export type CapsuleFilter = (typeof NOTE_COLOR_FILTERS)[number]
