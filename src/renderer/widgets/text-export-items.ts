import { EXPORT_FORMATS, type ExportFormat } from '#shared/notes/export-formats'

const NAMES: Record<ExportFormat, string> = { txt: 'TXT', md: 'Markdown', pdf: 'PDF' }

/** Menu items that export a text, one for each format. */
export function textExportItems(exportText: (format: ExportFormat) => void, disabled = false) {
  return EXPORT_FORMATS.map(format => ({
    label: NAMES[format],
    disabled,
    onClick: () => exportText(format),
  }))
}
