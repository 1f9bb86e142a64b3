import { changeOfText } from '#shared/text/text-change'

/**
 * Brings what has made `after` out of `before` into a Markdown that means the same as `before` and was written in another way:
 * with other bullets, or a blank before the next word. Where both have changed, it is written anew.
 */
export function joinMarkdown(own: string, before: string, after: string): string {
  const change = changeOfText(before, after)
  const style = changeOfText(before, own)
  const end = change.start + change.removed
  const isBehind = change.start >= style.start + style.removed
  if (!isBehind && end > style.start) return after
  const shift = isBehind ? own.length - before.length : 0
  return own.slice(0, change.start + shift) + change.inserted + own.slice(end + shift)
}
