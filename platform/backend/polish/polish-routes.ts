import { z } from 'zod'
import type { Accounts } from '../accounts/accounts'
import { RateLimit } from '../accounts/rate-limit'
import { parse } from '../http/read-body'
import { Refusal } from '../http/refusal'
import type { Call, Routes } from '../http/routes'
import type { Transcripts } from '../speech/transcripts'
import { deltasOf, POLISH_MODEL, type Polisher, PROMPT_VERSION } from './polisher'
import type { PolishRequest } from './rules'
import { withoutFillers } from './tidy'

const polishSchema = z.object({
  text: z.string().max(100_000),
  output_mode: z.string(),
  punctuation_mode: z.string().optional(),
})
/** The service mixes both ways of writing names here. */
const realtimePolishSchema = z.object({
  output_mode: z.string(),
  targetLanguage: z.string().optional(),
  punctuation_mode: z.string().optional(),
  selectedText: z.string().optional(),
  referenceText: z.string().optional(),
})
const querySchema = z.object({ text: z.string().max(10_000), destination: z.enum(['ai', 'search']) })

const MINUTE = 60_000

export function polishRoutes(accounts: Accounts, transcripts: Transcripts, polisher: Polisher): Routes {
  const requests = new RateLimit(120, MINUTE, 'polish_rate_limited')

  const authorised: Accounts['authorised'] = handler =>
    accounts.authorised((call, caller) => {
      requests.check(caller.account.id)
      requests.count(caller.account.id)
      return handler(call, caller)
    })

  return {
    'POST /v1/polish': authorised(async (call, { account }) => ({
      json: { text: await polisher.polish(readRequest(call), account.dictionary, call.signal) },
    })),

    'POST /v1/polish/stream': authorised((call, { account }) => ({
      events: polishEvents(polisher, readRequest(call), account.dictionary, call.signal),
    })),

    'POST /v1/realtime/:session/polish': authorised(async (call, { account }) => {
      const body = parse(realtimePolishSchema, call.body)
      const { output_mode, punctuation_mode, ...rest } = body
      const text = await transcripts.whilePolishing(call.params.session ?? '', account.id, transcript =>
        polisher.polish(
          { ...rest, text: transcript, outputMode: output_mode, punctuationMode: punctuation_mode },
          account.dictionary,
          call.signal,
        ),
      )
      return { json: { text, model: POLISH_MODEL, output_mode, prompt_version: PROMPT_VERSION } }
    }),

    'POST /v1/dealer/query-transform': authorised(call => {
      const { text, destination } = parse(querySchema, call.body)
      return {
        json: {
          text: destination === 'search' ? searchWords(text) : withoutFillers(text),
          destination,
          model: POLISH_MODEL,
          prompt_version: PROMPT_VERSION,
        },
      }
    }),
  }
}

function readRequest(call: Call): PolishRequest {
  const { text, output_mode, punctuation_mode } = parse(polishSchema, call.body)
  return { text, outputMode: output_mode, punctuationMode: punctuation_mode }
}

async function* polishEvents(
  polisher: Polisher,
  request: PolishRequest,
  terms: string[],
  signal: AbortSignal,
) {
  try {
    const text = await polisher.polish(request, terms, signal)
    for (const delta of deltasOf(text)) yield { type: 'delta', text: delta }
    yield { type: 'done', full_text: text }
  } catch (error) {
    if (error instanceof Refusal) yield { type: 'error', ...error.body.error }
    else if (!signal.aborted) throw error
  }
}

/** Search engines want the words, not the courtesy around them. */
const searchWords = (text: string) =>
  withoutFillers(text)
    .replace(
      /^(?:please |can you |could you |search for |look up |find )+|^(?:请|帮我|搜索|搜|查|一下)+/iu,
      '',
    )
    .replace(/[。.?？!！]+$/u, '')
