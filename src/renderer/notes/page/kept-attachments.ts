import { keepAttachments } from '#shared/notes/kept-attachments'

export function withAttachmentsOf(original: string, rewritten: string): string {
  return keepAttachments(original, rewritten, html => new DOMParser().parseFromString(html, 'text/html').body)
}
