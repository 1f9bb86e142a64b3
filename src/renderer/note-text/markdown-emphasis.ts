import type { Strong } from 'mdast'
import type { Handle, Options } from 'mdast-util-to-markdown'

/**
 * Writes bold, italic and struck texts with signs where those will be understood, and as HTML elsewhere: signs between a
 * letter and a punctuation mark are none, which in Chinese text is the rule ("**注意：**这是"). `isForOthers` is to say that
 * the reader may not know Chinese as ours does.
 */
export function emphasisHandlers(isForOthers: boolean): Options['handlers'] {
  const handler = (markers: string[], tag: string): Handle => {
    const write: Handle = (node, _parent, state, info) => {
      const sign = markers[0]![0]!
      const content = state.containerPhrasing(node as Strong, { ...info, before: sign, after: sign })
      // Blanks at its ends stay outside: nobody sees that they are bold. For others a line ends with a backslash.
      const text = content.replace(isForOthers ? /(?:\\\n|\s)+$/ : /\s+$/, '').trimStart()
      if (!text) return content
      const [start, end] = content.split(text) as [string, string]
      const characters = [...text]
      const edges = [
        { outside: start.at(-1) ?? info.before, inside: characters[0]! },
        { outside: end[0] ?? info.after, inside: characters.at(-1)! },
      ]
      const marker = markers.find(marker => edges.every(edge => isUnderstood(marker, edge, isForOthers)))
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
// Some readers take an emoji for a letter, and look through a "~" at what stands behind it.
const isSurePunctuation = (character: string) => /[\p{P}$+<=>^`|]/u.test(character)
const isChinese = (character: string) => /[\p{sc=Han}\u3000-\u303f\uff01-\uff60]/u.test(character)

function isUnderstood(
  marker: string,
  { outside, inside }: { outside: string; inside: string },
  isForOthers: boolean,
): boolean {
  const standsFree = isBlank(outside) || isSurePunctuation(outside)
  // Next to another sign of its kind nobody can tell them apart.
  if (outside === marker[0] || inside === marker[0]) return false
  if (marker.startsWith('_')) return standsFree
  return standsFree || !isPunctuation(inside) || (!isForOthers && (isChinese(outside) || isChinese(inside)))
}
