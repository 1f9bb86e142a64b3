import { Refusal } from '../http/refusal'
import type { ChatModel, Timeouts } from '../model/chat-model'
import { bareAnswer, bareBeginning } from './bare-answer'
import { questionFor } from './instructions'
import { jointAfter, piecesOf } from './pieces'
import type { Circumstances, PolishEvent } from './polisher'
import { inPunctuationMode } from './punctuation-mode'
import type { PolishRequest } from './rules'
import { isSameText } from './same-text/same-text'
import { spellTerms } from './terms/terms'

/** Output modes that follow the user's punctuation setting. */
const PUNCTUATED = ['structure', 'note-polish', 'translate']
const MADE_ANEW = ['write', 'translate']

/**
 * Polishes a text with the language model. Throws a refusal when the answer can't be the requested text, for
 * example because the model answered a question that is in the text.
 */
export async function* polishByModel(
  model: ChatModel,
  request: PolishRequest,
  { terms, signal, isDictation }: Circumstances,
  patience: Timeouts,
): AsyncGenerator<PolishEvent> {
  const { outputMode, selectedText = '', text: said, punctuationMode } = request
  const isMadeAnew = MADE_ANEW.includes(outputMode)
  let whole = ''
  let before = ''
  for (const piece of outputMode === 'translate' ? piecesOf(said) : [said]) {
    const source = `${selectedText}\n${piece}`
    const question = questionFor({ ...request, text: piece }, terms)
    let answer = ''
    let shown = ''
    for await (const words of model.answer(question, patience, signal)) {
      answer += words
      const beginning = bareBeginning(answer, source)
      const grows = beginning.length > shown.length && beginning.startsWith(shown)
      yield { type: 'delta', text: grows ? (shown ? '' : before) + beginning.slice(shown.length) : '' }
      if (grows) shown = beginning
    }
    const bare = bareAnswer(answer, source)
    if (declines(bare, source)) throw new Refusal(422, 'content_filtered', 'The model declines the text.')
    if (!bare || !(isMadeAnew || isSameText(withoutNewHeadings(bare, said), said))) {
      throw new Refusal(502, 'upstream_error', 'The language model gave another text.')
    }
    whole += before + bare
    before = jointAfter(bare, piece)
  }
  const text = PUNCTUATED.includes(outputMode) ? inPunctuationMode(whole, punctuationMode) : whole
  const origin = isMadeAnew ? {} : { wasHeard: isDictation, language: request.language }
  const spelled = await spellTerms(text, terms, origin)
  yield { type: 'done', text: inPlaceOf(selectedText, spelled), model: model.name }
}

const REFUSAL =
  /^(?:(?:i['’]m|i am) (?:very |so )?sorry|sorry|i apologi[sz]e|unfortunately)?[,.]?\s*(?:but )?i(?:['’]m| am)? (?:can['’]?t|cannot|can not|won['’]t|unable to|not able to) (?:assist|help|comply|fulfil|do that|provide|create|write|translate|generate)|^(?:很?抱歉|对不起)?[，,。]?\s*(?:但)?我(?:不能|无法|没办法|没法)(?:协助|帮助|帮您|帮你|提供|完成|满足|回答|处理|翻译|生成)/i
/** Matches a text in which the user apologises or declines something, in one of ten languages. */
const SOURCE_DECLINES =
  /sorry|apolog|can['’]?t|cannot|unable|won['’]t|declin|refus|reject|不能|无法|没办法|没法|抱歉|对不起|道歉|拒绝|婉拒|lo siento|no puedo|désol|ne peux|tut mir leid|leider|kann .*nicht|desculp|não posso|dispiace|non posso|извин|не могу|すみません|申し訳|できません|죄송|미안/i

/**
 * Whether the model has refused to write the text. If the source is itself a refusal, the answer is taken for
 * the text.
 */
const declines = (answer: string, source: string) => REFUSAL.test(answer) && !SOURCE_DECLINES.test(source)

/** Removes new headings before the model's text is compared with what was said, since they are allowed. */
const withoutNewHeadings = (text: string, said: string) =>
  text.replace(/^#{1,6} +(.+)$/gm, (line, title: string) => (said.includes(title) ? line : ''))

/** Restores the indentation and last line break of the rewritten selection: models don't return them. */
function inPlaceOf(selection: string, text: string): string {
  const [before] = selection.match(/^\s*/)!
  return before + text + selection.slice(selection.trimEnd().length)
}
