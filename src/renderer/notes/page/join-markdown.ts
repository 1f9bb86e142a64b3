import { changeOfText } from '#shared/text/text-change'

/**
 * Applies the change from `before` to `after` to `own`, which is the same text as `before` in the user's own
 * style of Markdown, such as other bullets or a blank at the end. Returns `after` where the change touches a
 * part that the user wrote differently.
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
