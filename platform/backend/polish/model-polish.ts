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

/** The user's way to punctuate is for texts of their own. */
const PUNCTUATED = ['structure', 'note-polish', 'translate']
const MADE_ANEW = ['write', 'translate']

/** Refuses what the model answers unless it can be the text that was wanted. */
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

/** They are what a text in good order may have more than it had before. */
const withoutNewHeadings = (text: string, said: string) =>
  text.replace(/^#{1,6} +(.+)$/gm, (line, title: string) => (said.includes(title) ? line : ''))

/** Indentation and a last line break belong to the place of a selection, and no model gives them back. */
function inPlaceOf(selection: string, text: string): string {
  const [before] = selection.match(/^\s*/)!
  return before + text + selection.slice(selection.trimEnd().length)
}
