// Language models often put something around the text that was requested, such as a greeting, quotation marks
// or a code fence. It is removed here, unless the source has the same: then it may be part of the text.

const THOUGHTS = /^\s*<(think|thinking|thought|reasoning)>[\s\S]*?(?:<\/\1>|$)\s*/i
/**
 * Matches a model's thoughts without their opening tag. Some servers write that tag for the model, so it
 * isn't in the answer.
 */
const REST_OF_THOUGHTS = /^[\s\S]*?<\/(?:think|thinking)>\s*/i
const OWN_MARKS = /^<(text|selection|wish)-*>\n?([\s\S]*?)\n?(?:<\/\1-*>)?$/

const OPENER =
  "(?:sure|certainly|of course|absolutely|okay|ok|here(?:['’]s| is| are)|below is|好的|好|当然|没问题|以下是|下面是|这是)"
const SUBJECT = String.raw`(?:text|version|translat\w+|rewr\w+|polished|revised|corrected|formatted|tid\w+|email|e-mail|message|reply|draft|query|question|译文|翻译|文本|文字|版本|整理|润色|改写|修改|邮件|回复)`
/** Matches the beginning of an answer like "Sure! Here is the polished text:". */
const GREETING_WORDS = String.raw`^${OPENER}(?![a-z])[^\n:：]{0,100}${SUBJECT}`
const GREETING = new RegExp(String.raw`${GREETING_WORDS}[^\n:：]{0,60}[:：]\s*`, 'iu')
const SOUNDS_LIKE_GREETING = new RegExp(GREETING_WORDS, 'iu')
/**
 * Kinds of text that a model announces in a line of its own, like "Here's a short poem about a meeting:".
 * Users don't begin their own texts like that.
 */
const WORK = 'poem|haiku|letter|speech|script|function|诗'
const GREETING_LINE = new RegExp(
  String.raw`^${OPENER}(?![a-z])[^\n:：]{0,100}(?:${WORK})[^\n:：]{0,60}[:：]\s*\n\s*`,
  'iu',
)
/** Matches a label in front of the text, like "**Revised version:**". */
const LABEL_WORDS = String.raw`(?:\*\*|#+ )?(?:translat(?:ion|ed)|revised|rewritten|polished|corrected|译文|翻译|(?:修改|润色|改写|整理)后)`
const LABEL = new RegExp(
  String.raw`^${LABEL_WORDS}(?: (?:text|version|email|message)|的?(?:文本|文字|版本|内容))?(?:\*\*)?\s*[:：](?:\*\*)?\s*`,
  'iu',
)
const HAS_LABEL = /^[^\n]{0,40}[:：]/
/**
 * Matches a closing offer like "Let me know if …". It is removed only when the answer also begins with a
 * greeting, since letters can end with such sentences.
 */
const FAREWELL =
  /\n\s*\n[^\n]*(?:let me know|feel free|would you like|i hope|hope this|如果需要|如需|希望这|希望对|需要我)[^\n]*$/i
const LONGEST_OPENER = 10
const BEGINS_LIKE_GREETING = new RegExp(`^(?:${OPENER}|${LABEL_WORDS})`, 'iu')

const FENCE = /^\s*(?:```|~~~)/
const FENCED = /^(```+|~~~+)[^\n`]*\n([\s\S]*?)\n?\1\s*$/
const QUOTES = ['""', '“”', '„“', '«»', '「」', '『』'] as const
const QUOTE = /^["“„«「『]/

/** Removes everything that the model has put around the text. `source` is the text that it was given. */
export function bareAnswer(answer: string, source: string): string {
  const begins = source.trimStart()
  let text = answer
  if (!/<\/?think/i.test(source)) text = text.replace(THOUGHTS, '').replace(REST_OF_THOUGHTS, '')
  text = withoutChat(text.trim(), source)
  if (!begins.startsWith('<')) text = text.replace(OWN_MARKS, '$2').trim()
  if (!FENCE.test(begins)) text = withoutFence(text)
  return QUOTE.test(begins) ? text : withoutQuotes(text)
}

/**
 * The part of an unfinished answer that can be shown already. Empty while the answer may still be beginning
 * with a greeting, a code fence or the like.
 */
export function bareBeginning(answer: string, source: string): string {
  const begun = answer.trimStart()
  const mayBeWrapped = /^[<`~]/.test(begun) || QUOTE.test(begun)
  const mayBeGreeting = begun.length < 160 && !begun.includes('\n') && BEGINS_LIKE_GREETING.test(begun)
  return begun.length < LONGEST_OPENER || mayBeWrapped || mayBeGreeting ? '' : bareAnswer(answer, source)
}

function withoutChat(text: string, source: string): string {
  const label = text.match(LABEL)?.[0]
  if (label && !source.split('\n').some(line => HAS_LABEL.test(line))) return text.slice(label.length)
  const greeting = (text.match(GREETING) ?? text.match(GREETING_LINE))?.[0]
  if (!greeting || isPartOf(greeting, source) || SOUNDS_LIKE_GREETING.test(source.trim())) return text
  return text.slice(greeting.length).replace(FAREWELL, '').trim()
}

/** Removes a code fence around the whole text, unless there are several blocks with words between them. */
function withoutFence(text: string): string {
  const [, fence, inside] = text.match(FENCED) ?? []
  return inside === undefined || inside.includes(`\n${fence}`) ? text : inside
}

/** Removes quotation marks around the whole text, unless it consists of several quotations. */
function withoutQuotes(text: string): string {
  const inside = text.slice(1, -1)
  const isQuoted = QUOTES.some(
    ([open, close]) => text.startsWith(open!) && text.endsWith(close!) && !inside.includes(close!),
  )
  return isQuoted ? inside.trim() : text
}

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
const isPartOf = (part: string, source: string) => lettersOf(source).includes(lettersOf(part))
