// "Dear <name>", "List<String>" and "a <b and c> d" look like markup, and a parser of HTML would swallow them.

const ELEMENTS = new Set(
  (
    'a abbr address article aside b bdi bdo big blockquote body br button caption center cite code col colgroup data dd ' +
    'del details dfn div dl dt em figcaption figure font footer form h1 h2 h3 h4 h5 h6 header hgroup hr html i ins kbd ' +
    'label li main mark menu nav ol option p picture pre q rb rp rt rtc ruby s samp section select small span strike ' +
    'strong sub summary sup table tbody td textarea tfoot th thead time tr tt u ul var wbr'
  ).split(' '),
)
/** Whoever reads a page sees nothing of what stands in them. */
const UNSEEN_ELEMENTS = new Set(
  'audio head iframe noscript object script style svg template title video'.split(' '),
)
/** Those that have no end tag. In a text they may be names, too, unless something is said of them. */
const LONE_ELEMENTS = new Set(['img', 'input', 'meta', 'link', 'base', 'embed', 'source', 'col'])
const PICTURE = /\ssrc=["']?(?:https?|data|nuv-note-attachment):/i
const BREAKS = new Set(['br', 'hr', 'wbr'])

const TAG = /<(\/?)([a-z][\w.-]*)(?=[\s/<>]|::|$)((?:"[^"]*"|'[^']*'|[^<>"'])*)(>?)/gi
/** An empty one keeps two lists of Markdown apart. */
const REMARK = /<(?=!--(?!-->)|![a-z[]|\?)/gi

/** Stands for the "<" of what is no markup, also where that would have to be escaped in another way. No text has it. */
const SIGN = '\ufdd0'

interface Reading {
  /** There a backslash has made a text of the "<" behind it. */
  isMarkdown?: boolean
  /** For texts of which nothing may go: remarks and scripts are shown, too. */
  showsAll?: boolean
}

export function hideForeignTags(
  text: string,
  { isMarkdown = false, showsAll = false }: Reading = {},
): string {
  const tags = [...text.matchAll(TAG)]
  const named = (isEnd: boolean) =>
    new Set(tags.filter(tag => Boolean(tag[1]) === isEnd).map(tag => tag[2]!.toLowerCase()))
  const [begun, ended] = [named(false), named(true)]
  const isElement = (name: string) => ELEMENTS.has(name) || (!showsAll && UNSEEN_ELEMENTS.has(name))
  const hide = (tag: string, place: number) =>
    isMarkdown && isEscaped(text, place) ? tag : SIGN + tag.slice(1)
  const hidden = text.replace(TAG, (tag, _slash, name: string, attributes: string, end: string, place) => {
    const element = name.toLowerCase()
    const isMarkup =
      BREAKS.has(element) ||
      (LONE_ELEMENTS.has(element) && (showsAll ? PICTURE : /=/).test(attributes)) ||
      (isElement(element) && begun.has(element) && ended.has(element))
    return isMarkup && end ? tag : hide(tag, place)
  })
  // Each sign takes the place of another: the text is as long as it was.
  return showsAll ? hidden.replace(REMARK, hide) : hidden
}

function isEscaped(text: string, place: number): boolean {
  let start = place
  while (text[start - 1] === '\\') start--
  return (place - start) % 2 === 1
}

export function showForeignTags(html: string): string {
  return html.replaceAll(SIGN, '&lt;')
}
