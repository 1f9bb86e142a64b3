// Schemas for settings that change through the agent: some by the agent's own tool, and its model and API
// keys on its settings page.

import { z } from 'zod'
import {
  punctuationStyleSchema,
  speechLanguageSchema,
  themePreferenceSchema,
  uiLanguagePreferenceSchema,
} from './schema'
import {
  AGENT_MODEL_SOURCES,
  AGENT_SECRET_SLOTS,
  type AGENT_SETTINGS_FIELDS,
  OWN_SEARCH_PROVIDERS,
  REASONING_EFFORT_LEVELS,
  SEARCH_PROVIDER_IDS,
} from './vocabulary'

const agentSettings = {
  theme: themePreferenceSchema,
  uiLanguage: uiLanguagePreferenceSchema,
  speechLanguage: speechLanguageSchema,
  fillerFilter: z.boolean(),
  punctuationStyle: punctuationStyleSchema,
  removeTrailingPunctuation: z.boolean(),
  copyToClipboard: z.boolean(),
  recordingSoundEnabled: z.boolean(),
  muteOnRecord: z.boolean(),
  launchAtLogin: z.boolean(),
  escToCancel: z.boolean(),
  showLastResult: z.boolean(),
} satisfies Record<(typeof AGENT_SETTINGS_FIELDS)[number], z.ZodType>

export const agentSettingsPatchSchema = z.strictObject(agentSettings).partial()
export type AgentSettingsPatch = z.output<typeof agentSettingsPatchSchema>

export const agentModelConfigPatchSchema = z
  .strictObject({
    source: z.enum(AGENT_MODEL_SOURCES),
    baseUrl: z.string().trim().max(2048),
    model: z.string().trim().max(256),
    reasoningEffort: z.enum(REASONING_EFFORT_LEVELS),
    searchProvider: z.enum(SEARCH_PROVIDER_IDS),
  })
  .partial()

export const agentApiKeyUpdateSchema = z.strictObject({
  slot: z.enum(AGENT_SECRET_SLOTS),
  /** The API key to store; `null` deletes the stored one. */
  key: z.string().trim().min(1).max(1024).nullable(),
})

export const searchProviderSelectSchema = z.strictObject({ provider: z.enum(OWN_SEARCH_PROVIDERS) })
