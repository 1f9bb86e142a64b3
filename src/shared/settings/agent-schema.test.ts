/*
 * Runs the agent's patch schema over sample changes, where `undefined` as the accepted value
 * stands for a refusal of the whole patch.
 */
import { expect, test } from 'vitest'
import { agentSettingsPatchSchema } from './agent-schema'

test.each([
  [{}, {}],
  [{ theme: 'dark' }, { theme: 'dark' }],
  [{ speechLanguage: 'tlh' }, { speechLanguage: 'auto' }],
  [{ theme: 'pink' }, undefined],
  [{ theme: 'dark', hotkey: 'Fn' }, undefined],
])('of the settings change %j by the agent, %j is accepted', (patch, accepted) =>
  expect(agentSettingsPatchSchema.safeParse(patch).data).toEqual(accepted),
)
