/*
 * Derives the settings for demo mode from the user's own, without changing the object passed in.
 * Dictionary and contacts are replaced by samples, and other settings are carried over, so a
 * change made in demo mode survives when the samples are rebuilt in another language.
 */
import { isoAfterDays } from '#shared/demo/records'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import { withSetupCompleted } from '#shared/settings/needs-setup'
import { type UserSettings, userDictionaryEntrySchema } from '#shared/settings/schema'
import { DEMO_WORKSPACE_CONTENT } from './content'

/**
 * Shared by both languages and placed before the terms of the content. The tests skip exactly
 * these nine entries.
 */
const TERMS = ['Nuvra', 'TypeScript', 'SQLite', 'WebSocket', 'Kubernetes', 'Qt', 'Cursor', 'PRD', 'OKR']

/** Returns the user's settings with a completed setup, a sample dictionary and sample contacts. */
export function buildDemoSettings(
  settings: UserSettings,
  locale: ResolvedUiLanguage,
  now: number,
): UserSettings {
  const { terms, contacts } = DEMO_WORKSPACE_CONTENT[locale]
  return {
    ...withSetupCompleted(settings),
    dictionary: [...TERMS, ...terms].map((canonical, index) => {
      // Entries are a day apart: the first is 27 days old, the thirteenth (index 12) 15 days.
      const time = isoAfterDays(now, index - 27)
      // The remainder keeps the counts between 0 and 64 and makes them look irregular: 18, 29, 40,
      // 51, 62, then 73 % 65 = 8.
      return userDictionaryEntrySchema.parse({
        canonical,
        createdAt: time,
        updatedAt: time,
        hitCount: (11 * index + 18) % 65,
      })
    }),
    systemContacts: {
      enabled: true,
      names: [...contacts],
      removedNames: [],
      importedAt: isoAfterDays(now, -1),
    },
  }
}
