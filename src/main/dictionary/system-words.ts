// Reads what the user has taught macOS: words for its spell checker, and abbreviations that it replaces by
// phrases.
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { z } from 'zod'
import { dictionaryTermKey, validateDictionaryTerm } from '#shared/dictionary/terms'
import { requireMacOs, runSystemScript } from './system-script'

const TIMEOUT_MS = 10_000
/**
 * The fallback to an empty list keeps the output a JSON array when the setting is missing.
 */
const SCRIPT = `ObjC.import('Foundation')
JSON.stringify(ObjC.deepUnwrap(
  $.NSUserDefaults.standardUserDefaults.objectForKey('NSUserDictionaryReplacementItems')) || [])`

interface SystemTextReplacement {
  text: string
  shortcut: string | null
}

/**
 * An unusable `replace` only costs the item its shortcut, as `catch` turns it into null. An
 * unusable `with` makes the whole item fail.
 */
const replacementSchema = z.object({
  on: z.unknown().optional(),
  with: z
    .string()
    .trim()
    .min(1)
    .regex(/^[^\0]*$/),
  replace: z
    .string()
    .trim()
    .min(1)
    .regex(/^[^\0]*$/)
    .nullable()
    .catch(null),
})

type Platform = Parameters<typeof requireMacOs>[0]

/** Reads the user's text replacements. Resolves to an empty list when macOS returns nothing usable. */
export async function readSystemTextReplacements(platform?: Platform): Promise<SystemTextReplacement[]> {
  requireMacOs(platform)
  // A failed script, a timeout and malformed output all end in the empty list. The platform check
  // stays outside this chain, so its error still reaches the caller.
  const items = await runSystemScript(SCRIPT, TIMEOUT_MS)
    .then(output => z.array(z.unknown()).parse(JSON.parse(output)))
    .catch(() => [])
  return items.flatMap(item => {
    const { data } = replacementSchema.safeParse(item)
    const isOn = data && data.on !== 0 && data.on !== false
    return isOn ? { text: data.with, shortcut: data.replace } : []
  })
}

/**
 * Has no platform check of its own: on other systems it rejects because readSystemTextReplacements
 * does. A missing spelling file merely counts as empty.
 */
export async function readSystemDictionaryWords(platform?: Platform): Promise<string[]> {
  const [replacements, words] = await Promise.all([
    readSystemTextReplacements(platform),
    readFile(path.join(homedir(), 'Library/Spelling/LocalDictionary'), 'utf8').catch(() => ''),
  ])
  // The first spelling of a key wins, and the spelling file goes before the replacements: 'Nuvra'
  // there keeps out a phrase 'nuvra'. Texts that validateDictionaryTerm turns down are skipped.
  const terms = new Map<string, string>()
  for (const text of [...words.split(/\r?\n/), ...replacements.map(({ text }) => text)]) {
    const term = validateDictionaryTerm(text)
    if (term && !terms.has(dictionaryTermKey(term))) terms.set(dictionaryTermKey(term), term)
  }
  return [...terms.values()]
}
