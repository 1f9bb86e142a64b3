/** What the text of a note or a dictation can be written as; also the extension of its file. In the order of the menus. */
export const EXPORT_FORMATS = ['txt', 'md', 'pdf'] as const
export type ExportFormat = (typeof EXPORT_FORMATS)[number]
