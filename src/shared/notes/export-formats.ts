/**
 * Formats in which the text of a note or a dictation can be exported, in the order of the menus. They are
 * also the extensions of the files.
 */
export const EXPORT_FORMATS = ['txt', 'md', 'pdf'] as const
export type ExportFormat = (typeof EXPORT_FORMATS)[number]
