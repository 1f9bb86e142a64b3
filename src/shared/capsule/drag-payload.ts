// Builds the content of a note that is dragged out of the capsule, and classifies the application on which it
// is dropped.
import type { InsertTargetState } from '../dictation/records'
import { looksLikeBlockHtml } from '../notes/markup-text'
import type { NoteEntry } from '../notes/records'
import { stripAttachmentMarkup } from '../text/html'
import { htmlToSingleLineText, htmlToText } from '../text/html-to-text'
import type { DragTargetKind, NativeDragPayload } from './records'

const LONGEST_PREVIEW = 120

const COMPOSER_APP_KEYWORDS = ['wechat', 'weixin', 'feishu', 'lark', 'slack', 'telegram', 'discord', 'mail']
const DROPZONE_APP_KEYWORDS = [
  ...['finder', 'explorer', 'drop', 'upload'],
  // The file managers of Linux desktops.
  ...['nautilus', 'dolphin', 'thunar', 'pcmanfm', 'nemo', 'caja', 'krusader', 'konqueror'],
]

type NoteText = Pick<NoteEntry, 'finalText' | 'rawText'>

/** Returns a note as plain text, without its attachments. */
export function noteEntryPlainText({ finalText, rawText }: NoteText): string {
  return htmlToText(stripAttachmentMarkup(finalText || rawText))
}

export function buildCapsuleDragPayload(
  note: NoteText & Pick<NoteEntry, 'sessionId' | 'attachments'>,
): NativeDragPayload {
  const { sessionId, finalText, rawText, attachments } = note
  const plainText = noteEntryPlainText(note)
  return {
    noteId: sessionId,
    intent: attachments.length > 0 ? 'file-bundle' : 'content',
    plainText,
    // The note's HTML, but its attachments are sent as files. Empty for old notes: they are plain text.
    html: looksLikeBlockHtml(finalText) ? stripAttachmentMarkup(finalText) : '',
    rtf: '',
    composerText: plainText,
    previewText: htmlToSingleLineText(finalText || rawText).slice(0, LONGEST_PREVIEW),
    files: attachments
      .filter(({ filePath }) => filePath)
      .map(({ filePath, fileName, mimeType, kind }) => ({
        path: filePath,
        displayName: fileName,
        mimeType,
        role: kind === 'image' ? 'embedded-image' : 'attachment',
      })),
  }
}

/**
 * Whether a note has text as well as files. Those can't be dropped together, since editors would open the
 * files: most applications get them pasted, one after the other.
 */
export function isPasteSequencePayload({ plainText, files }: NativeDragPayload): boolean {
  return plainText.trim() !== '' && files.some(({ path }) => path.trim() !== '')
}

export function classifyDropTarget(target: InsertTargetState | null): DragTargetKind {
  if (!target) return 'unknown'
  const names = `${target.bundleId} ${target.processName}`.toLowerCase()
  const isOneOf = (keywords: string[]) => keywords.some(keyword => names.includes(keyword))
  if (isOneOf(COMPOSER_APP_KEYWORDS)) return 'composer'
  if (isOneOf(DROPZONE_APP_KEYWORDS)) return 'dropzone'
  return target.isEditable ? 'editor' : 'unknown'
}
