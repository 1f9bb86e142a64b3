/*
 * Lets the agent read the app's settings and change them. Before a change, `describe` compares the
 * patch with the current settings, and `describeSettings` turns the differences into lines for the
 * question to the user. `execute` doesn't use that comparison: it sends the patch as it came.
 */
import { z } from 'zod'
import { SPEECH_LANGUAGE_CODES } from '#shared/languages'
import { type AgentSettingsPatch, agentSettingsPatchSchema } from '#shared/settings/agent-schema'
import { mt } from '../../base/language'
import { type AgentToolEnvironment, appApiOf } from './environment'
import { defineTool } from './tool'

export function settingsTools(environment: AgentToolEnvironment) {
  return {
    get_app_settings: defineTool({
      description: 'Read the subset of Nuvra app settings the Agent may inspect or update.',
      parameters: z.strictObject({}),
      execute: async () => appApiOf(environment).getSettings(),
    }),
    update_app_settings: defineTool({
      description: 'Update the explicitly allowed Nuvra app settings. Pass only fields that should change.',
      parameters: agentSettingsPatchSchema.extend({
        // The model gets an error for an unknown language. In stored settings it would count as "auto".
        speechLanguage: z.enum(SPEECH_LANGUAGE_CODES).optional(),
      }),
      async describe(patch) {
        const current = await appApiOf(environment).getSettings()
        // Ask the user only about settings that would change, since many models fill in every parameter.
        const changes = Object.entries(patch).filter(
          ([name, value]) => value !== current[name as keyof AgentSettingsPatch],
        )
        // If every given value equals the current one, there is nothing to ask about.
        if (changes.length === 0) return null
        return {
          question: mt('修改这些设置吗？'),
          details: describeSettings(Object.fromEntries(changes)),
          scope: mt('修改任何设置'),
        }
      },
      // Values that match the current ones are written again along with the rest, and the model
      // gets back what `updateSettings` returns.
      execute: async patch => ({ ok: true, settings: await appApiOf(environment).updateSettings(patch) }),
    }),
  }
}

function describeSettings(patch: AgentSettingsPatch): string {
  // The `Record` type makes the compiler demand a name for each setting in the patch type, so a
  // new setting can't show up as "undefined" in the question.
  const names: Record<keyof AgentSettingsPatch, string> = {
    theme: mt('主题'),
    uiLanguage: mt('界面语言'),
    speechLanguage: mt('识别语言'),
    fillerFilter: mt('去掉口头禅'),
    punctuationStyle: mt('标点设置'),
    removeTrailingPunctuation: mt('去掉句末标点'),
    copyToClipboard: mt('结果复制到剪贴板'),
    recordingSoundEnabled: mt('录音提示音'),
    muteOnRecord: mt('录音时静音'),
    launchAtLogin: mt('开机自动启动'),
    escToCancel: mt('按 Esc 键取消录音'),
    showLastResult: mt('显示上次结果'),
  }
  // Booleans become the words for on and off. Other values are shown as they are stored, without
  // translation.
  const wordFor = (value: unknown) => (typeof value === 'boolean' ? (value ? mt('开') : mt('关')) : value)
  return Object.entries(patch)
    .map(([name, value]) => `${names[name as keyof AgentSettingsPatch]}: ${wordFor(value)}`)
    .join('\n')
}
