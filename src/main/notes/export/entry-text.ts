import { writeFile } from 'node:fs/promises'
import type { Dialogs, Windows } from '#desktop/contract'
import type { ExportFormat } from '#shared/notes/export-formats'
import { renderNoteMarkdown } from '#shared/notes/markdown-renderer'
import { extractNoteTitle } from '#shared/notes/note-title'
import type { ExportNoteTextPayload } from '#shared/notes/records'
import { isMarkup } from '#shared/text/html'
import { htmlToText } from '#shared/text/html-to-text'
import { diskFailure } from '../../base/disk-failure'
import { mt } from '../../base/language'
import { mainState } from '../../base/state'
import { placeWholeFile } from '../../base/whole-file'
import { markdownForExport } from '../html-to-markdown'
import { printPdf } from './pdf'

export interface ExportedEntry {
  createdAt: string
  rawText: string
  finalText: string
}

interface ExportOptions extends Pick<ExportNoteTextPayload, 'format' | 'content'> {
  dialogTitle: string
  /** Beginning of the file name that the save dialog proposes. */
  fileBase: string
}

export interface ExportDesktop {
  dialogs: Pick<Dialogs, 'save'>
  windows: Pick<Windows, 'create'>
}

const FILE_TYPES: Record<ExportFormat, string> = { txt: 'Text', md: 'Markdown', pdf: 'PDF' }

/** Writes a note or a dictation to a file that the user names. */
export async function exportEntryText(
  entry: ExportedEntry,
  { format, content, dialogTitle, fileBase }: ExportOptions,
  { dialogs, windows }: ExportDesktop,
): Promise<{ ok: boolean }> {
  const defaultPath = `${fileBase}-${fileNameTime(entry.createdAt)}.${format}`
  const { canceled, filePath } = await dialogs.save(
    { title: dialogTitle, defaultPath, filters: [{ name: FILE_TYPES[format], extensions: [format] }] },
    mainState.mainWindow,
  )
  if (canceled || !filePath) return { ok: false }

  const stored = entry.finalText || entry.rawText
  const texts = {
    txt: () => content ?? htmlToText(stored),
    md: () => markdownForExport({ content, storeHtml: stored }),
    pdf: () =>
      printPdf(windows, {
        title: extractNoteTitle(entry),
        html: isMarkup(stored) ? stored : renderNoteMarkdown(stored),
      }),
  }
  const file = await texts[format]()
  try {
    await placeWholeFile(filePath, temporaryPath => writeFile(temporaryPath, file))
  } catch (error) {
    throw diskFailure(error) === 'full' ? new Error(mt('磁盘已满')) : error
  }
  return { ok: true }
}

/** The time for a file name, to the second. */
function fileNameTime(createdAt: string): string {
  const time = new Date(createdAt)
  const known = Number.isNaN(time.getTime()) ? new Date() : time
  return known.toISOString().slice(0, 19).replaceAll(':', '-')
}
