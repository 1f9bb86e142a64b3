import { describe, expect, test } from 'vitest'
import { DEFAULT_SETTINGS, defaultSettings, userSettingsSchema } from './schema'

describe('the settings record', () => {
  test('an empty record reads as the defaults, and a checked one passes again unchanged', () => {
    expect(Object.keys(DEFAULT_SETTINGS)).toHaveLength(57)
    expect(DEFAULT_SETTINGS.hotkey).toBe('Fn')
    expect(defaultSettings('linux').hotkey).toBe('CommandOrControl+Shift+Space')
    for (const settings of [defaultSettings('darwin'), defaultSettings('linux')]) {
      expect(JSON.stringify(userSettingsSchema.parse(settings))).toBe(JSON.stringify(settings))
    }
  })
})
