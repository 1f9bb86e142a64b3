// Converts settings that older versions stored into the current form. No function changes its argument.

import { termOfLegacyText } from '../dictionary/terms'
import type { HomeAgentMode } from './vocabulary'

type StoredRecord = Record<string, unknown>

function isRecord(value: unknown): value is StoredRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function migrateLegacySettings(stored: unknown): unknown {
  if (!isRecord(stored)) return stored
  const settings = { ...stored }
  if (settings.autoSendAfterDictation === true && settings.autoSend === undefined) {
    settings.autoSend = { enabled: true, apps: [] }
  }
  const translationHotkey = migrateTranslationHotkey(settings)
  if (translationHotkey !== undefined) settings.translationActionHotkey = translationHotkey
  return settings
}

const HOTKEYS_BESIDE_TRANSLATION = [
  'hotkey',
  'hotkeySecondary',
  'capsuleHotkey',
  'noteActionHotkey',
  'dealerActionHotkey',
  'writeActionHotkey',
]

// Hotkeys that end a dictation: "Down" once meant translation and now means writing, so translation moves to
// "Up" where that is free.
function migrateTranslationHotkey(settings: StoredRecord): unknown {
  const current = settings.translationActionHotkey
  const upIsFree = !HOTKEYS_BESIDE_TRANSLATION.some(key => settings[key] === 'Up')
  if ('agentActionHotkey' in settings) {
    return (current === undefined || current === 'Down') && upIsFree ? 'Up' : current
  }
  const old = settings.translateActionHotkey
  if (typeof old !== 'string' || current !== undefined) return current
  return old === 'Down' && upIsFree ? 'Up' : old
}

// In the first version, the agent asked for approval in the mode "auto": only "full_auto" acted by itself.
const CURRENT_AGENT_MODES = new Map<unknown, HomeAgentMode>([
  ['full_auto', 'auto'],
  ['auto', 'approval'],
  ['plan', 'approval'],
  ['approval', 'approval'],
])

/** Returns `null` for an unknown mode of the agent: validation then refuses it instead of using a default. */
export function migrateLegacyHomeAgentMode(mode: unknown): HomeAgentMode | null {
  return CURRENT_AGENT_MODES.get(mode) ?? null
}

export function migrateLegacyAgentPermissions(stored: unknown): unknown {
  if (!isRecord(stored) || stored.version === 2 || !('mode' in stored)) return stored
  return { ...stored, version: 2, mode: migrateLegacyHomeAgentMode(stored.mode) }
}

/**
 * Keeps the first entry of each term, turns "alias=>term" texts of older versions into entries, and drops the
 * terms that those versions learned by themselves.
 */
export function cleanStoredDictionary(stored: unknown): unknown {
  if (!Array.isArray(stored)) return stored
  const seen = new Set<string>()
  return stored.flatMap((item: unknown) => {
    const entry = typeof item === 'string' ? { canonical: termOfLegacyText(item) } : item
    if (!isRecord(entry) || entry.source === 'learned' || typeof entry.canonical !== 'string') return []
    const canonical = entry.canonical.trim()
    const key = canonical.toLocaleLowerCase()
    if (!canonical || seen.has(key)) return []
    seen.add(key)
    const { learnedFrom: _, ...kept } = entry
    return [{ ...kept, alias: null, canonical, source: 'manual' }]
  })
}
