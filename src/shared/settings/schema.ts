/*
 * Defines the form of all user settings and turns whatever was stored into it.
 * `userSettingsSchema` works in a fixed order: `migrateLegacySettings` rewrites old keys, the
 * record schema checks each field and fills gaps, and `resolveActionHotkeyConflicts` then sees a
 * complete set of hotkeys. The dictionary and the agent's permissions have their own conversion,
 * which runs when their field is parsed. The exported types are derived from the schemas' output,
 * and the default settings come from the same parse as stored ones.
 */
import { z } from 'zod'
import { resolveActionHotkeyConflicts } from '#shared/hotkeys/action-hotkeys'
import {
  SPEECH_LANGUAGE_CODES,
  type SpeechLanguage,
  TRANSLATION_TARGET_LANGUAGE_CODES,
  type TranslationTargetLanguage,
} from '#shared/languages'
import { cleanStoredDictionary, migrateLegacyAgentPermissions, migrateLegacySettings } from './legacy'
import {
  ADBLOCK_LIST_IDS,
  ASR_SCENE_ID_PATTERN,
  DEALER_OPEN_MODES,
  DEALER_SOURCE_IDS,
  DEFAULT_BLOCKED_EXTENSIONS,
  DEFAULT_DEALER_BROWSER_SOURCES,
  DEFAULT_DEALER_SOURCES,
  HOME_AGENT_MODES,
  HOME_AGENT_PERMISSION_POLICIES,
  HUD_THEMES,
  INPUT_MODES,
  NOTE_EDITOR_MODES,
  NUV_PERSONAS,
  OUTPUT_MODES,
  PHONE_MIC_INPUT_SOURCES,
  PUNCTUATION_MODES,
  PUNCTUATION_STYLES,
  THEME_PREFERENCES,
  UI_LANGUAGE_PREFERENCES,
} from './vocabulary'

/**
 * These enums refuse unknown values; the field that uses one decides what happens then. With
 * `.default`, only a missing value is filled, so `uiLanguage: 'fr'` fails the whole parse. With
 * `.catch`, a missing and an unknown value both get the fallback, so `nuvPersona: 'cat'` becomes
 * "bear".
 */
export const inputModeSchema = z.enum(INPUT_MODES)
export const outputModeSchema = z.enum(OUTPUT_MODES)
export const punctuationStyleSchema = z.enum(PUNCTUATION_STYLES)
export const punctuationModeSchema = z.enum(PUNCTUATION_MODES)
export const uiLanguagePreferenceSchema = z.enum(UI_LANGUAGE_PREFERENCES)
/**
 * Has no fallback of its own because the agent's patch schema uses it too and must refuse "pink".
 * The `theme` field below adds the fallback for stored settings.
 */
export const themePreferenceSchema = z.enum(THEME_PREFERENCES)
export const hudThemeSchema = z.enum(HUD_THEMES)
export const nuvPersonaSchema = z.enum(NUV_PERSONAS)
export const noteEditorModeSchema = z.enum(NOTE_EDITOR_MODES)
export const dealerSourceIdSchema = z.enum(DEALER_SOURCE_IDS)
export const dealerOpenModeSchema = z.enum(DEALER_OPEN_MODES)
export const adblockListIdSchema = z.enum(ADBLOCK_LIST_IDS)
export const homeAgentModeSchema = z.enum(HOME_AGENT_MODES)
export const homeAgentPermissionPolicySchema = z.enum(HOME_AGENT_PERMISSION_POLICIES)
export const phoneMicInputSourceSchema = z.enum(PHONE_MIC_INPUT_SOURCES)
/**
 * `cleanStoredDictionary` drops learned entries and writes "manual" on the ones it keeps, so no
 * other source gets here from a stored dictionary.
 */
export const userDictionaryEntrySourceSchema = z.enum(['manual'])

/** An unknown language code becomes "auto", so that settings of a newer version can still be read. */
export const speechLanguageSchema = z.enum<SpeechLanguage[]>([...SPEECH_LANGUAGE_CODES]).catch('auto')

/**
 * The fallback also serves as the default: a missing code fails the enum and becomes "en".
 */
export const translationTargetLanguageSchema = z
  .enum<TranslationTargetLanguage[]>([...TRANSLATION_TARGET_LANGUAGE_CODES])
  .catch('en')

/**
 * Passed to `.default` as a function, so the time is taken when an entry is parsed and not once
 * when the module loads.
 */
const now = () => new Date().toISOString()

/**
 * One invalid entry, such as one with a `hitCount` of -1, fails the dictionary and with it all
 * settings. Keys not listed here are removed.
 */
export const userDictionaryEntrySchema = z.object({
  alias: z.string().trim().min(1).nullable().default(null),
  canonical: z.string().trim().min(1),
  enabled: z.boolean().default(true),
  source: userDictionaryEntrySourceSchema.default('manual'),
  createdAt: z.iso.datetime().default(now),
  updatedAt: z.iso.datetime().default(now),
  hitCount: z.int().min(0).default(0),
})

/**
 * The default applies to a missing dictionary only. `null` goes through the clean-up unchanged and
 * is refused by the array, so a damaged dictionary isn't replaced by an empty one without notice.
 */
export const userDictionarySchema = z
  .preprocess(cleanStoredDictionary, z.array(userDictionaryEntrySchema))
  .default(() => [])

export const installedAppSchema = z.object({
  id: z.string(),
  name: z.string(),
  identifier: z.string(),
  iconDataUrl: z.string().optional(),
})
export const silentModeAppSchema = installedAppSchema

/**
 * The settings record gives this schema `{}` through `.prefault`, which is parsed like stored
 * input, so the defaults of the inner fields are stated just here. The other nested settings work
 * the same way.
 */
export const autoSendSchema = z.object({
  enabled: z.boolean().default(false),
  apps: z.array(installedAppSchema).default(() => []),
})

export const silentModeSchema = z.object({
  enabled: z.boolean().default(true),
  apps: z.array(silentModeAppSchema).default(() => []),
})

export const systemContactsSchema = z.object({
  enabled: z.boolean().default(false),
  names: z.array(z.string()).default(() => []),
  removedNames: z.array(z.string()).default(() => []),
  importedAt: z.string().default(''),
})

export const dealerSearchSourceSchema = z.object({
  id: dealerSourceIdSchema,
  enabled: z.boolean().default(true),
  order: z.number().default(0),
})

/**
 * Conversion must come first, because the object accepts only version 2. Version 1 with the mode
 * "auto" becomes version 2 with "approval", whereas "full_auto" in version 2 isn't converted and
 * is refused. An unknown old mode turns into `null`, which `.default` doesn't replace, so it is
 * refused as well.
 */
export const homeAgentPermissionsSchema = z.preprocess(
  migrateLegacyAgentPermissions,
  z.object({
    version: z.literal(2).default(2),
    mode: homeAgentModeSchema.default('auto'),
    toolPolicies: z.record(z.string(), homeAgentPermissionPolicySchema).default(() => ({})),
  }),
)

/**
 * An unknown input source falls back by itself, so `enabled` keeps its stored value.
 */
export const phoneMicSettingsSchema = z.object({
  enabled: z.boolean().default(false),
  inputSource: phoneMicInputSourceSchema.default('auto').catch('auto'),
})

// The order of these keys is their order in the settings file.
const settingsRecordSchema = z.object({
  hotkey: z.string().default('Fn'),
  hotkeySecondary: z.string().default(''),
  inputMode: inputModeSchema.default('both'),
  clickOutputMode: outputModeSchema.default('structure'),
  holdOutputMode: outputModeSchema.default('structure'),
  speechLanguage: speechLanguageSchema,
  asrSceneId: z.string().regex(ASR_SCENE_ID_PATTERN).nullable().catch(null),
  dictionary: userDictionarySchema,
  outputMode: outputModeSchema.default('structure'),
  fillerFilter: z.boolean().default(true),
  punctuationStyle: punctuationStyleSchema.default('smart'),
  punctuationMode: punctuationModeSchema.catch('full'),
  removeTrailingPunctuation: z.boolean().default(false),
  launchAtLogin: z.boolean().default(true),
  copyToClipboard: z.boolean().default(false),
  silentLaunch: z.boolean().default(false),
  showInDock: z.boolean().default(true),
  muteOnRecord: z.boolean().default(true),
  recordingSoundEnabled: z.boolean().default(true),
  autoSend: autoSendSchema.prefault({}),
  nuvPlusAutoEnable: z.boolean().default(true),
  nuvPersona: nuvPersonaSchema.catch('bear'),
  homeAgentPermissions: homeAgentPermissionsSchema.prefault({}),
  uiLanguage: uiLanguagePreferenceSchema.default('system'),
  theme: z.string().pipe(themePreferenceSchema.catch('light')).default('light'),
  hudTheme: hudThemeSchema.catch('classic'),
  setupCompleted: z.boolean().default(false),
  onboardingVersion: z.int().min(0).default(0),
  preferredDeviceId: z.string().default(''),
  showLastResult: z.boolean().default(true),
  installId: z.string().default(''),
  tosAccepted: z.boolean().default(false),
  escToCancel: z.boolean().default(true),
  sidebarCollapsed: z.boolean().default(false),
  storageLimitMB: z.number().default(2048),
  capsuleHotkey: z.string().default('RightShift'),
  voiceEditSelectionEnabled: z.boolean().default(true),
  writeClipboardReferenceEnabled: z.boolean().default(false),
  noteActionHotkey: z.string().default('Left'),
  translationActionHotkey: z.string().default('Up'),
  translationTargetLanguage: translationTargetLanguageSchema,
  dealerActionHotkey: z.string().default('Right'),
  writeActionHotkey: z.string().default('Down'),
  dealerSources: z.array(dealerSearchSourceSchema).prefault([...DEFAULT_DEALER_SOURCES]),
  dealerOpenMode: dealerOpenModeSchema.default('browser'),
  dealerBrowserSources: z.array(dealerSearchSourceSchema).prefault([...DEFAULT_DEALER_BROWSER_SOURCES]),
  systemContacts: systemContactsSchema.prefault({}),
  silentMode: silentModeSchema.prefault({}),
  debugShowCapsuleTargetWarning: z.boolean().default(false),
  dealerAdblockEnabled: z.boolean().default(true),
  dealerAdblockLists: z.array(adblockListIdSchema).default(() => []),
  dealerAdblockListsInitialized: z.boolean().default(false),
  trashRetentionDays: z.int().min(7).max(365).default(30),
  noteEditorMode: noteEditorModeSchema.default('wysiwyg'),
  attachmentMaxMB: z.int().min(1).max(2048).default(100),
  attachmentBlockedExtensions: z.array(z.string()).default(() => [...DEFAULT_BLOCKED_EXTENSIONS]),
  phoneMic: phoneMicSettingsSchema.prefault({}),
})

/**
 * Parsing settings a second time must change nothing: the settings store rewrites its file whenever parsing
 * changes what it has read.
 */
export const userSettingsSchema = z
  .preprocess(migrateLegacySettings, settingsRecordSchema)
  .transform(resolveActionHotkeyConflicts)

/**
 * The output type has each defaulted field as present, so code that gets parsed settings needn't
 * handle missing ones.
 */
export type UserSettings = z.output<typeof userSettingsSchema>
export type UserDictionaryEntry = z.output<typeof userDictionaryEntrySchema>
export type UserDictionary = UserDictionaryEntry[]
export type InstalledApp = z.output<typeof installedAppSchema>
export type SystemContacts = z.output<typeof systemContactsSchema>
export type HomeAgentPermissions = z.output<typeof homeAgentPermissionsSchema>
export type PhoneMicSettings = z.output<typeof phoneMicSettingsSchema>

/**
 * One object shared by all importers: a spread copies only its top level, so nested lists and
 * objects must not be changed in place.
 */
export const DEFAULT_SETTINGS: UserSettings = userSettingsSchema.parse({})

/** Settings of a new installation. Only macOS reports the Fn key, so other systems have another hotkey. */
export function defaultSettings(platform: string): UserSettings {
  // Parses the other hotkey instead of spreading it over the defaults, so that it passes the
  // conflict resolution too.
  return userSettingsSchema.parse(platform === 'darwin' ? {} : { hotkey: 'CommandOrControl+Shift+Space' })
}
