// Requests for web search, web pages and the user's connected services, which the back end provides.
import { z } from 'zod'
import {
  type HomeAgentIntegration,
  homeAgentIntegrationIdSchema,
  homeAgentIntegrationStatusValueSchema,
} from '#shared/agent/records'
import type { AgentFetch } from '../model/agent-fetch'
import { readAnswer } from '../model/read-answer'
import type { AgentToolApi } from '../tools/environment'

const MAX_RESULTS = 10
const MAX_EVENTS = 20

/**
 * Creates the API of the tools. An error response of the back end is thrown as `HomeAgentApiError`, or as
 * `AgentAuthError` if its status is 401.
 */
export function createAgentToolApi(agentFetch: AgentFetch): AgentToolApi {
  // The tools share one path scheme and differ only in the name and the body.
  const runTool = (name: string, body: object, signal?: AbortSignal) =>
    agentFetch(`/v1/agent/tools/${name}`, { body, signal })

  return {
    async listIntegrations({ signal } = {}) {
      const response = await agentFetch('/v1/agent/integrations', { signal })
      // `toKnownIntegration` returns a list of one or none, so `flatMap` converts and filters in
      // one step.
      return (await readAnswer(response, integrationsSchema)).integrations.flatMap(toKnownIntegration)
    },

    async webFetch({ url, headers, signal }) {
      const response = await runTool('web_fetch', { url, headers }, signal)
      // The status in the answer is that of the page and replaces the HTTP status of the back end,
      // which is only the fallback. A missing page thus gives 404 although the back end itself
      // answered with 200.
      return { status: response.status, ...(await readAnswer(response, pageSchema)) }
    },

    async webSearch({ query, count, signal }) {
      const body = { query, count: clampCount(count, MAX_RESULTS) }
      // The query of the caller comes first, so the back end's version replaces it if the answer
      // contains one. The searches in Notion and Gmail do the same.
      return { query, ...(await readAnswer(await runTool('web_search', body, signal), webSearchSchema)) }
    },

    async notionSearch({ query, pageSize, signal }) {
      const body = { query, page_size: clampCount(pageSize, MAX_RESULTS) }
      return { query, ...(await readAnswer(await runTool('notion_search', body, signal), notionSchema)) }
    },

    async gmailSearch({ query, maxResults, signal }) {
      const body = { query, max_results: clampCount(maxResults, MAX_RESULTS) }
      return { query, ...(await readAnswer(await runTool('gmail_search', body, signal), gmailSchema)) }
    },

    async googleCalendarList({ timeMin, timeMax, maxResults, signal }) {
      // An empty time is treated like a missing one, so that it isn't sent as a limit.
      const body = {
        time_min: timeMin || undefined,
        time_max: timeMax || undefined,
        max_results: clampCount(maxResults, MAX_EVENTS),
      }
      return readAnswer(await runTool('google_calendar_list', body, signal), calendarSchema)
    },
  }
}

/**
 * Rounds down and keeps the count between 1 and the maximum: with 20, 25 becomes 20, 2.7 becomes 2
 * and 0 becomes 1. An undefined count stays undefined, so no default is chosen here.
 */
const clampCount = (count: number | undefined, maximum: number) =>
  count === undefined ? undefined : Math.max(1, Math.min(Math.floor(count), maximum))

/**
 * The default replaces only a missing value. A value of another type, such as a number, still
 * fails the schema.
 */
const text = z.string().default('')
const optionalText = z.string().optional()

/**
 * `catch` keeps one odd field from making the whole list unreadable: a flag that isn't a boolean
 * counts as false, and an unknown status as not given.
 */
const integrationsSchema = z.object({
  integrations: z
    .array(
      z.object({
        id: text,
        label: optionalText,
        configured: z.boolean().catch(false),
        connected: z.boolean().catch(false),
        status: homeAgentIntegrationStatusValueSchema.optional().catch(undefined),
        reason: optionalText,
      }),
    )
    .default([]),
})

type ToldIntegration = z.infer<typeof integrationsSchema>['integrations'][number]

/** Returns a list with the outside service, or an empty one if this version doesn't know the service. */
function toKnownIntegration({
  id,
  label,
  status,
  reason,
  ...state
}: ToldIntegration): HomeAgentIntegration[] {
  // The check of the id comes here and not in the schema, where one unknown service would reject
  // the entire list.
  const known = homeAgentIntegrationIdSchema.safeParse(id)
  if (!known.success) return []
  // A status that was given wins over the one derived from `connected`, so a connected service can
  // still report an error. `state` holds the two flags, and an empty reason is left out.
  return [
    {
      id: known.data,
      label: label || id,
      ...state,
      status: status ?? (state.connected ? 'connected' : 'not_connected'),
      ...(reason && { reason }),
    },
  ]
}

const pageSchema = z.object({ status: z.number().optional(), contentType: text, body: text })

/**
 * The fields are named as the tools use them, not in the snake case of the back end. Fields that
 * aren't listed are dropped, and a missing list is read as empty. The schemas below work the same
 * way.
 */
const webSearchSchema = z.object({
  query: optionalText,
  results: z
    .array(z.object({ title: text, url: text, snippet: text, publishedAt: optionalText }))
    .default([]),
})

const notionSchema = z.object({
  query: optionalText,
  results: z
    .array(z.object({ id: text, object: text, title: text, url: optionalText, lastEditedTime: optionalText }))
    .default([]),
})

const gmailSchema = z.object({
  query: optionalText,
  messages: z
    .array(
      z.object({
        id: text,
        threadId: optionalText,
        subject: text,
        from: text,
        date: text,
        snippet: text,
      }),
    )
    .default([]),
})

/**
 * Unlike the searches, the calendar's answer has no query to return, so the parsed events are the
 * whole result.
 */
const calendarSchema = z.object({
  events: z
    .array(
      z.object({
        id: text,
        summary: text,
        start: text,
        end: text,
        htmlLink: optionalText,
        location: optionalText,
      }),
    )
    .default([]),
})
