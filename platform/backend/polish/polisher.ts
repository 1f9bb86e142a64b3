import { setTimeout as wait } from 'node:timers/promises'
import { Refusal } from '../http/refusal'
import type { BackendSettings } from '../settings'
import { type PolishRequest, polish } from './rules'
import { spellTerms } from './terms'

export const POLISH_MODEL = 'plain-rules'
export const PROMPT_VERSION = 1

const DELTA_CHARACTERS = 12

/** Polishes as the settings say: at once or slowly, or not at all. */
export class Polisher {
  constructor(private readonly settings: BackendSettings) {}

  /** `terms` are those of the user's dictionary. */
  async polish(request: PolishRequest, terms: string[], signal?: AbortSignal): Promise<string> {
    const { polishDelayMs, polishFailure } = this.settings
    if (polishDelayMs) await wait(polishDelayMs, undefined, { signal })
    if (polishFailure) throw new Refusal(polishFailure.status, polishFailure.code, polishFailure.message)
    const polished = polish(request)
    if (typeof polished === 'string') return spellTerms(polished, terms)
    throw polished.refusal === 'empty'
      ? new Refusal(422, 'polish_no_effective_content', 'Nothing was said that could be polished.')
      : new Refusal(422, 'polish_needs_language_model', 'This takes a language model. Here are only rules.')
  }
}

/** Cuts a text into the pieces in which it is streamed, never inside a character. */
export function deltasOf(text: string): string[] {
  const characters = [...text]
  const deltas: string[] = []
  for (let start = 0; start < characters.length; start += DELTA_CHARACTERS) {
    deltas.push(characters.slice(start, start + DELTA_CHARACTERS).join(''))
  }
  return deltas
}
