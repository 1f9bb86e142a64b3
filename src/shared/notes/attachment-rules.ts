// Which files can be attached to notes, and the names that attachments get.

const IMAGE_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.gif', '.webp', '.heic']
const DOCUMENT_EXTENSIONS = ['.pdf', '.docx', '.xlsx', '.pptx', '.numbers', '.key']
const TEXT_EXTENSIONS = ['.txt', '.md', '.csv']

export const ALLOWED_ATTACHMENT_EXTENSIONS = [...IMAGE_EXTENSIONS, ...DOCUMENT_EXTENSIONS, ...TEXT_EXTENSIONS]

/** Filters for the file dialog, which needs the extensions without their dot. */
export const ATTACHMENT_FILE_FILTERS = [
  { name: 'All supported', extensions: withoutDots(ALLOWED_ATTACHMENT_EXTENSIONS) },
  { name: 'Images', extensions: withoutDots(IMAGE_EXTENSIONS) },
  { name: 'Documents', extensions: withoutDots(DOCUMENT_EXTENSIONS) },
  { name: 'Text', extensions: withoutDots(TEXT_EXTENSIONS) },
]

export const MIME_ATTACHMENT_EXTENSIONS: Record<string, string> = {
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'image/heic': '.heic',
  'application/pdf': '.pdf',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': '.docx',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': '.xlsx',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': '.pptx',
  'text/plain': '.txt',
  'text/markdown': '.md',
  'text/csv': '.csv',
}

/** MIME types by file extension without its dot. */
const NOTE_MIME_TYPES: Record<string, string> = {
  ...Object.fromEntries(
    Object.entries(MIME_ATTACHMENT_EXTENSIONS).map(([mimeType, extension]) => [extension.slice(1), mimeType]),
  ),
  jpeg: 'image/jpeg',
}

export function mimeTypeOfFileName(fileName: string): string {
  const extension = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase()
  return Object.hasOwn(NOTE_MIME_TYPES, extension) ? NOTE_MIME_TYPES[extension]! : 'application/octet-stream'
}

export function isAllowedAttachmentExtension(extension: string): boolean {
  return ALLOWED_ATTACHMENT_EXTENSIONS.includes(extension.toLowerCase())
}

/** Returns the file extension for a MIME type, with its dot; empty for an unknown type. */
export function extensionForMimeType(mimeType: string | undefined): string {
  const type = (mimeType ?? '').split(';')[0]!.trim().toLowerCase()
  return Object.hasOwn(MIME_ATTACHMENT_EXTENSIONS, type) ? MIME_ATTACHMENT_EXTENSIONS[type]! : ''
}

export function attachmentExtension(fileName: string, mimeType?: string): string {
  return extensionOfName(fileName).toLowerCase() || extensionForMimeType(mimeType)
}

/**
 * Adds an extension to a file name that has none, if the MIME type is known. A file without any name, such as
 * a pasted picture, becomes "image" or "attachment".
 */
export function attachmentNameWithExtension(fileName: string, mimeType?: string): string {
  // Attachment cards can't contain control characters or angle brackets.
  // biome-ignore lint/suspicious/noControlCharactersInRegex: files may have line breaks in their names.
  const name = fileName.replace(/[\x00-\x1f<>]+/g, ' ').trim()
  const extension = extensionForMimeType(mimeType)
  if (extensionOfName(name) || !extension) return name
  return (name || (/^image\//i.test(mimeType!.trim()) ? 'image' : 'attachment')) + extension
}

export function storedAttachmentExtension(fileName: string): string {
  const extension = extensionOfName(fileName).toLowerCase()
  return isAllowedAttachmentExtension(extension) ? extension : '.bin'
}

export function attachmentKind(mimeType: string | undefined, fileName: string): 'image' | 'file' {
  const isImage =
    /^image\//i.test(mimeType ?? '') || IMAGE_EXTENSIONS.includes(extensionOfName(fileName).toLowerCase())
  return isImage ? 'image' : 'file'
}

/** Returns the extension of a file name, with its dot; empty for names that have none, such as ".profile". */
export function extensionOfName(fileName: string): string {
  return fileName.match(/[^/\\.][^/\\]*?(\.[^./\\]*)$/)?.[1] ?? ''
}

export function lastPathSegment(path: string): string {
  return path.split(/[/\\]/).at(-1)!
}

function withoutDots(extensions: string[]): string[] {
  return extensions.map(extension => extension.slice(1))
}
