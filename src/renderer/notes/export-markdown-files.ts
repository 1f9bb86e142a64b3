import type { DesktopApi } from '#shared/desktop-api'
import type { NoteEntry } from '#shared/notes/records'
import type { buildExportItems } from './export-items'

const PIECE_LENGTH = 50_000

type NotesToCome = Iterable<NoteEntry> | AsyncIterable<NoteEntry>

export interface MarkdownFilesExport {
  /** False when the user has chosen no folder for the export. */
  ok: boolean
  /** How many notes the export tried to write, and how many it wrote. */
  wanted: number
  exported: number
  missingFiles: number
  isDiskFull?: boolean
}

/**
 * Writes notes as files into a folder that the user chooses. Thousands of notes are sent in pieces: so
 * neither the window nor the main process hangs, and the dialog for the folder opens at once.
 */
export async function exportMarkdownFiles(
  api: Pick<DesktopApi, 'exportNotesMarkdownBatch'>,
  notes: NotesToCome,
  buildItems: typeof buildExportItems,
): Promise<MarkdownFilesExport> {
  const total: MarkdownFilesExport = { ok: true, wanted: 0, exported: 0, missingFiles: 0 }
  let batch: number | undefined
  for await (const piece of piecesOf(notes)) {
    const items = await buildItems(piece)
    total.wanted += items.length
    if (items.length === 0) continue
    const answer = await api.exportNotesMarkdownBatch({ items, batch })
    if (!answer.ok) return { ...total, ok: false }
    batch = answer.batch
    total.exported += answer.exported
    total.missingFiles += answer.missingFiles ?? 0
    if (answer.isDiskFull) return { ...total, isDiskFull: true }
  }
  return total
}

async function* piecesOf(notes: NotesToCome): AsyncGenerator<NoteEntry[]> {
  let piece: NoteEntry[] = []
  let length = 0
  for await (const note of notes) {
    piece.push(note)
    length += note.finalText.length
    if (length < PIECE_LENGTH) continue
    yield piece
    piece = []
    length = 0
  }
  if (piece.length > 0) yield piece
}
