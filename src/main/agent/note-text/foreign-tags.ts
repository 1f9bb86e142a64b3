// "Dear <name>", "List<String>" and "a <b and c> d" look like markup, and a parser of HTML would swallow them.
import sanitizeHtml from 'sanitize-html'

const ELEMENTS = new Set([
  ...sanitizeHtml.defaults.allowedTags,
  ...['html', 'head', 'body', 'title', 'style', 'script', 'noscript', 'template', 'iframe', 'object'],
  ...['form', 'label', 'button', 'select', 'option', 'textarea', 'svg', 'video', 'audio', 'picture'],
  ...['font', 'center', 'big', 'tt', 'strike', 'del', 'ins', 'details', 'summary'],
])
/** Those that have no end tag. In a text they may be names, too, unless something is said of them. */
const LONE_ELEMENTS = new Set(['img', 'input', 'meta', 'link', 'base', 'embed', 'source', 'col'])
const BREAKS = new Set(['br', 'hr', 'wbr'])

const TAG = /<(\/?)([a-z][\w.-]*)(?=[\s/<>]|$)((?:"[^"]*"|'[^']*'|[^<>"'])*)(>?)/gi

/** Stands for the "<" of what is no markup, also where that would have to be escaped in another way. */
const SIGN = '\ue000'

export function hideForeignTags(text: string): string {
  const tags = [...text.matchAll(TAG)]
  const named = (isEnd: boolean) =>
    new Set(tags.filter(tag => Boolean(tag[1]) === isEnd).map(tag => tag[2]!.toLowerCase()))
  const [begun, ended] = [named(false), named(true)]
  return text.replace(TAG, (tag, _slash, name: string, attributes: string, end: string) => {
    const element = name.toLowerCase()
    const isMarkup =
      BREAKS.has(element) ||
      (LONE_ELEMENTS.has(element) && attributes.includes('=')) ||
      (ELEMENTS.has(element) && begun.has(element) && ended.has(element))
    return isMarkup && end ? tag : SIGN + tag.slice(1)
  })
}

export function showForeignTags(html: string): string {
  return html.replaceAll(SIGN, '&lt;')
}
