import { Refusal } from '../http/refusal'
import type { ChatModel, Patience } from '../model/chat-model'
import { bareAnswer, bareBeginning } from './bare-answer'
import { declines } from './declines'
import { questionFor } from './instructions'
import { jointAfter, piecesOf } from './pieces'
import type { Circumstances, PolishEvent } from './polisher'
import { inPunctuationMode } from './punctuation-mode'
import type { PolishRequest } from './rules'
import { isSameText } from './same-text/same-text'
import { spellTerms } from './terms/terms'

/** Output modes that follow the user's punctuation setting, which is meant for the user's own texts. */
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
  patience: Patience,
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

/** Removes headings that the model has added: they are allowed, but would disturb the comparison. */
const withoutNewHeadings = (text: string, said: string) =>
  text.replace(/^#{1,6} +(.+)$/gm, (line, title: string) => (said.includes(title) ? line : ''))

/** Restores the indentation and last line break of the rewritten selection: models don't return them. */
function inPlaceOf(selection: string, text: string): string {
  const [before] = selection.match(/^\s*/)!
  return before + text + selection.slice(selection.trimEnd().length)
}
