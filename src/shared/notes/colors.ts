// For pages too, which show and cycle the colours: free of the validator.

export const NOTE_COLOR_TAGS = ['blue', 'red', 'green', 'yellow', 'purple'] as const
export type NoteColorTag = (typeof NOTE_COLOR_TAGS)[number]

export const CAPSULE_FILTERS = ['all', ...NOTE_COLOR_TAGS] as const
export type CapsuleFilter = (typeof CAPSULE_FILTERS)[number]
