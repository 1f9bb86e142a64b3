// The values that settings can have, in plain tables that pages can import without the validation library.

export const INPUT_MODES = ['both', 'push-to-talk', 'hands-free'] as const
export const OUTPUT_MODES = ['verbatim', 'correction', 'structure'] as const
export const PUNCTUATION_STYLES = ['smart', 'full', 'minimal'] as const
export const PUNCTUATION_MODES = ['full', 'no_trailing_period', 'space', 'none'] as const
export const UI_LANGUAGE_PREFERENCES = ['system', 'zh', 'en'] as const
export const THEME_PREFERENCES = ['light', 'dark', 'system'] as const
export const HUD_THEMES = ['classic', 'winter-frost'] as const
export const NUV_PERSONAS = ['bear'] as const
export const NOTE_EDITOR_MODES = ['wysiwyg', 'source', 'preview'] as const
export const DEALER_OPEN_MODES = ['nuv-window', 'browser'] as const
export const HOME_AGENT_MODES = ['auto', 'approval'] as const
export const HOME_AGENT_PERMISSION_POLICIES = ['allow', 'ask', 'deny'] as const
export const PHONE_MIC_INPUT_SOURCES = ['auto', 'phone', 'watch', 'local'] as const
export const ADBLOCK_LIST_IDS = [
  'easylist',
  'easylist-china',
  'qelm-annoyance',
  'easyprivacy',
  'easylist-cookie',
] as const

/**
 * Indexing a table's type by `number` gives the union of its entries, so an entry added to the
 * table also widens the type.
 */
export type AdblockListId = (typeof ADBLOCK_LIST_IDS)[number]
export type UiLanguagePreference = (typeof UI_LANGUAGE_PREFERENCES)[number]
export type OutputMode = (typeof OUTPUT_MODES)[number]
export type ThemePreference = (typeof THEME_PREFERENCES)[number]
export type NuvPersona = (typeof NUV_PERSONAS)[number]
export type HomeAgentMode = (typeof HOME_AGENT_MODES)[number]

/**
 * The order matters: an id's position becomes its default `order`, and the first five ids start
 * enabled. An id inserted near the top therefore pushes another one out of the enabled defaults.
 */
export const DEALER_SOURCE_IDS = [
  'google',
  'chatgpt',
  'perplexity',
  'gemini',
  'grok',
  'baidu',
  'sogou',
  'zhihu',
  'yandex',
  'xiaohongshu',
  'duckduckgo',
  'bilibili',
  'douyin',
  'kimi',
  'doubao',
  'qwen',
  'deepseek',
] as const

export type DealerSourceId = (typeof DEALER_SOURCE_IDS)[number]

export interface DealerSearchSource {
  id: DealerSourceId
  enabled: boolean
  /** Place of the source in the parallel search. The lowest number opens first. */
  order: number
}

/** The sources that the parallel search can open in the user's own browser. */
export const DEALER_BROWSER_SOURCE_IDS = [
  'google',
  'baidu',
  'sogou',
  'yandex',
  'duckduckgo',
  'bilibili',
  'zhihu',
  'xiaohongshu',
  'douyin',
] as const satisfies readonly DealerSourceId[]

/**
 * Narrows the id for the compiler and can also serve as the `accept` filter of
 * `normalizeSourceList`, which then drops sources such as `chatgpt`.
 */
export function isDealerBrowserSourceId(id: string): id is (typeof DEALER_BROWSER_SOURCE_IDS)[number] {
  // The cast only widens the type: `includes` on the literal tuple would take no arbitrary string.
  return (DEALER_BROWSER_SOURCE_IDS as readonly string[]).includes(id)
}

/**
 * Limits both the defaults below and corrected lists, where `normalizeSourceList` switches off
 * each enabled source after the fifth.
 */
export const MAX_ENABLED_DEALER_SOURCES = 5

/**
 * `sourcesInOrder` is hoisted and can be called before its declaration, but the id tables and the
 * limit are constants and must stand above these calls.
 */
export const DEFAULT_DEALER_SOURCES = sourcesInOrder(DEALER_SOURCE_IDS, MAX_ENABLED_DEALER_SOURCES)
/**
 * Enables `google`, `baidu` and `sogou`; the other six start disabled.
 */
export const DEFAULT_DEALER_BROWSER_SOURCES = sourcesInOrder(DEALER_BROWSER_SOURCE_IDS, 3)

function sourcesInOrder(ids: readonly DealerSourceId[], enabledCount: number): readonly DealerSearchSource[] {
  // The index serves as place and as threshold: with an `enabledCount` of 3, the places 0, 1 and 2
  // are enabled and place 3 isn't. Orders without gaps are also what `normalizeSourceList`
  // produces, so it leaves these lists unchanged.
  return ids.map((id, order) => ({ id, enabled: order < enabledCount, order }))
}

/**
 * Matches ids of 2 to 48 characters, because one letter must be followed by 1 to 47 more
 * characters: `a1` matches, `a` and `1a` don't.
 */
export const ASR_SCENE_ID_PATTERN = /^[a-z][a-z0-9_]{1,47}$/

/** Default list of file endings that notes refuse as attachments: opening such a file would run it. */
export const DEFAULT_BLOCKED_EXTENSIONS: readonly string[] = [
  '.exe',
  '.app',
  '.sh',
  '.cmd',
  '.bat',
  '.ps1',
  '.scpt',
  '.command',
  '.dmg',
  '.pkg',
  '.msi',
]

export const CURRENT_ONBOARDING_VERSION = 2

export const PROFESSIONS = [
  'general',
  'software',
  'medical',
  'legal',
  'finance',
  'education',
  'media',
  'architecture',
] as const
/**
 * The annotation makes the compiler reject a default that isn't in the table.
 */
export const DEFAULT_PROFESSION: (typeof PROFESSIONS)[number] = 'general'

/** The settings that the agent may read and change. */
export const AGENT_SETTINGS_FIELDS = [
  'theme',
  'uiLanguage',
  'speechLanguage',
  'fillerFilter',
  'punctuationStyle',
  'removeTrailingPunctuation',
  'copyToClipboard',
  'recordingSoundEnabled',
  'muteOnRecord',
  'launchAtLogin',
  'escToCancel',
  'showLastResult',
] as const

/** "nuv": the service's own models; "byok": a model the user brings with a key of their own. */
export const AGENT_MODEL_SOURCES = ['nuv', 'byok'] as const
/**
 * Both tables below spread this one, so a provider added here becomes a search provider and gets a
 * secret slot. `nuv` is a provider without a slot.
 */
export const OWN_SEARCH_PROVIDERS = ['tavily', 'brave', 'exa'] as const
export const SEARCH_PROVIDER_IDS = ['nuv', ...OWN_SEARCH_PROVIDERS] as const
export const AGENT_SECRET_SLOTS = ['model', ...OWN_SEARCH_PROVIDERS] as const
export const REASONING_EFFORT_LEVELS = ['off', 'low', 'medium', 'high', 'xhigh', 'max'] as const
export const DEFAULT_BYOK_BASE_URL = 'https://api.openai.com/v1'

export type AgentModelSource = (typeof AGENT_MODEL_SOURCES)[number]
export type OwnSearchProvider = (typeof OWN_SEARCH_PROVIDERS)[number]
export type SearchProviderId = (typeof SEARCH_PROVIDER_IDS)[number]
export type AgentSecretSlot = (typeof AGENT_SECRET_SLOTS)[number]
export type ReasoningEffortLevel = (typeof REASONING_EFFORT_LEVELS)[number]
