import type { Strong } from 'mdast'
import type { Handle, Options } from 'mdast-util-to-markdown'

/**
 * Writes bold, italic and struck-through text with Markdown markers where readers recognise them, and as HTML
 * elsewhere. By the standard, a marker between a letter and punctuation doesn't count, which is common in
 * Chinese text ("**注意：**这是"). `readMarkdown` recognises it there, but other programs may not (`isStandard`).
 */
export function emphasisHandlers(isStandard: boolean): Options['handlers'] {
  const handler = (markers: string[], tag: string): Handle => {
    const write: Handle = (node, _parent, state, info) => {
      const sign = markers[0]![0]!
      const content = state.containerPhrasing(node as Strong, { ...info, before: sign, after: sign })
      // Blanks at the ends go outside the markers, since bold makes no difference to them. For other
      // programs, so does a line break, which is written as a backslash.
      const text = content.replace(isStandard ? /(?:\\\n|\s)+$/ : /\s+$/, '').trimStart()
      if (!text) return content
      const [start, end] = content.split(text) as [string, string]
      const characters = [...text]
      const edges = [
        { outside: start.at(-1) ?? info.before, inside: characters[0]! },
        { outside: end[0] ?? info.after, inside: characters.at(-1)! },
      ]
      const marker = markers.find(marker => edges.every(edge => isUnderstood(marker, edge, isStandard)))
      return start + (marker ? marker + text + marker : `<${tag}>${text}</${tag}>`) + end
    }
    return Object.assign(write, { peek: () => markers[0]![0]! })
  }
  return {
    strong: handler(['**', '__'], 'strong'),
    emphasis: handler(['*', '_'], 'em'),
    delete: handler(['~~'], 's'),
  }
}

const isBlank = (character: string) => /^\s?$/.test(character)
const isPunctuation = (character: string) => /[\p{P}\p{S}]/u.test(character)
// Characters that all Markdown readers treat as punctuation. Some readers treat an emoji as a letter, and
// look past a "~" at the character behind it.
const isSurePunctuation = (character: string) => /[\p{P}$+<=>^`|]/u.test(character)
const isChinese = (character: string) => /[\p{sc=Han}\u3000-\u303f\uff01-\uff60]/u.test(character)

function isUnderstood(
  marker: string,
  { outside, inside }: { outside: string; inside: string },
  isStandard: boolean,
): boolean {
  const standsFree = isBlank(outside) || isSurePunctuation(outside)
  // A marker can't be told apart from the same character next to it: another marker or HTML is used instead.
  if (outside === marker[0] || inside === marker[0]) return false
  if (marker.startsWith('_')) return standsFree
  return standsFree || !isPunctuation(inside) || (!isStandard && (isChinese(outside) || isChinese(inside)))
}
