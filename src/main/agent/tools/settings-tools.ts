import { z } from 'zod'
import { SPEECH_LANGUAGE_CODES } from '#shared/languages'
import { agentSettingsPatchSchema } from '#shared/settings/agent-schema'
import { type AgentToolEnvironment, appApiOf } from './environment'
import { defineTool } from './tool'

export function settingsTools(environment: AgentToolEnvironment) {
  return {
    get_app_settings: defineTool({
      label: '读取设置',
      description: 'Read the subset of Nuvra app settings the Agent may inspect or update.',
      parameters: z.strictObject({}),
      execute: async () => appApiOf(environment).getSettings(),
    }),
    update_app_settings: defineTool({
      label: '修改设置',
      description: 'Update the explicitly allowed Nuvra app settings. Pass only fields that should change.',
      parameters: agentSettingsPatchSchema.extend({
        // Stored settings read an unknown language as "auto"; the model is to hear that there is no such language.
        speechLanguage: z.enum(SPEECH_LANGUAGE_CODES).optional(),
      }),
      execute: async patch => ({ ok: true, settings: await appApiOf(environment).updateSettings(patch) }),
    }),
  }
}
