/*
 * Gathers the data about persona, client, style and memory from which a system prompt is built.
 * `buildPromptVariables` combines fixed guidance, the personality from `pickPersonaCandidate` and
 * the user's own texts. Texts that are blank or switched off are left out entirely, so readers of
 * the result must expect their fields to be missing.
 */
import type { HomeAgentPromptContext } from '#shared/agent/records'
import type { NuvPersona } from '#shared/settings/vocabulary'
import { pickPersonaCandidate } from './persona-candidates'

const PROMPT_PROFILE_VERSION = 'nuv-companion-v2'

/**
 * Data for the system prompt, which the back end builds for its own model. The names of the fields are those
 * of its API.
 */
export interface PromptVariables {
  persona: NuvPersona
  client_context: { timezone?: string; surface: 'home' }
  prompt_profile: {
    version: string
    selected_candidate: string
    voice: { traits: string[]; anti_patterns: string[]; language: string[]; banned_moves: string[] }
    memory_policy: { tools: { read: string; write: string }; read: string[]; write: string[] }
    user_context: { style_influences?: string; additional_context?: string; memory?: string }
  }
}

const LANGUAGE = [
  "Mirror the user's language and level of formality.",
  'Plain text by default and tight answers; add structure only when the content needs it.',
  'Show warmth by being useful, not by flattering.',
  'Allow a small joke only when it eases tension.',
  'Challenge weak assumptions directly and politely.',
  'Tease the situation or the idea, never the person.',
]

const BANNED_MOVES = [
  'No filler excitement and no "happy to help".',
  'No over-apologising.',
  'No praise for ordinary requests.',
  "No borrowing of another company's or assistant's story, staff, pricing or product facts.",
]

/**
 * The sentences repeat the tool names given in `tools`, so a renamed tool has to be changed in
 * both places.
 */
const MEMORY_POLICY = {
  tools: { read: 'read_memory', write: 'remember_context' },
  read: [
    'Use durable memory quietly when it tells who the user is, what they prefer or what they work on.',
    'Do not ask again what memory already answers.',
    'Call read_memory when the task depends on stable context and the given memory is missing, thin or stale.',
  ],
  write: [
    'Call remember_context when the user asks you to remember something.',
    'Also remember stable preferences, long-running project facts and repeated corrections.',
    'Never store one-off secrets, transient tasks or credentials.',
    'After remember_context succeeds, acknowledge it briefly.',
  ],
}

/**
 * Without personalization, `user_context` is an empty object and the rest is filled in as usual.
 * The lists in the result are the constants of this module and of the chosen candidate, not
 * copies, so a caller must not change them.
 */
export function buildPromptVariables(
  persona: NuvPersona,
  { styleProfile, memory }: HomeAgentPromptContext = {},
): PromptVariables {
  const candidate = pickPersonaCandidate()
  // Treats a disabled style profile like a missing one, so neither of its texts gets into the
  // result.
  const style = styleProfile?.isEnabled ? styleProfile : undefined
  return {
    persona,
    client_context: { ...withoutBlank({ timezone: agentClientTimeZone() }), surface: 'home' },
    prompt_profile: {
      version: PROMPT_PROFILE_VERSION,
      selected_candidate: candidate.id,
      voice: {
        traits: candidate.traits,
        anti_patterns: candidate.antiPatterns,
        language: LANGUAGE,
        banned_moves: BANNED_MOVES,
      },
      memory_policy: MEMORY_POLICY,
      user_context: withoutBlank({
        style_influences: style?.styleInfluences,
        additional_context: style?.additionalContext,
        memory: memory?.isEnabled ? memory.memory : undefined,
      }),
    },
  }
}

/**
 * The zone of the system on which this code runs, read anew on each call.
 */
function agentClientTimeZone(): string | undefined {
  return Intl.DateTimeFormat().resolvedOptions().timeZone
}

/**
 * Trims the texts and drops those that are missing or empty afterwards. For example, `{ a: ' short
 * ', b: '  ', c: undefined }` becomes `{ a: 'short' }`. The result is partial for this reason, and
 * the cast restores the key names, which `Object.fromEntries` loses.
 */
function withoutBlank<Name extends string>(
  texts: Record<Name, string | undefined>,
): Partial<Record<Name, string>> {
  const trimmed = Object.entries<string | undefined>(texts).map(([name, text]) => [name, text?.trim()])
  return Object.fromEntries(trimmed.filter(([, text]) => text)) as Partial<Record<Name, string>>
}
