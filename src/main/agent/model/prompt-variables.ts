import type { NuvPersona } from '#shared/settings/vocabulary'

/** What the back end builds its instructions from; the names are those of its interface. */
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
