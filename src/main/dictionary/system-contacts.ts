// Reads the names in the system's address book: people whom the user is likely to mention.
import { z } from 'zod'
import type { SystemContacts } from '#shared/settings/schema'
import { requireMacOs, runSystemScript } from './system-script'

const TIMEOUT_MS = 15_000
const SCRIPT = `JSON.stringify(Application('Contacts').people.name())`

export async function readSystemContactNames(
  platform?: Parameters<typeof requireMacOs>[0],
): Promise<string[]> {
  requireMacOs(platform)
  const output = await runSystemScript(SCRIPT, TIMEOUT_MS).catch(failure => {
    throw new Error(reasonOf(failure), { cause: failure })
  })
  try {
    return normalizeContactNames(z.array(z.unknown()).parse(JSON.parse(output)))
  } catch (cause) {
    throw new Error('contacts-parse-error', { cause })
  }
}

function reasonOf({
  stderr,
  killed,
  message,
}: {
  stderr?: string
  killed?: boolean
  message: string
}): string {
  const text = stderr?.trim() || (killed ? 'timeout' : message)
  const isRefused = /not allowed|not authorized|assistive access|appleevent|-1743/i.test(text)
  return isRefused ? 'contacts-permission-denied' : `contacts-import-failed: ${text}`
}

/** Removes duplicates and entries that are no names. Puts Chinese names first, by pronunciation. */
function normalizeContactNames(listed: unknown[]): string[] {
  const names = new Map<string, string>()
  for (const item of listed) {
    if (typeof item !== 'string') continue
    const name = item.replace(/\s+/g, ' ').trim()
    const isName = name.length >= 2 && !/^(?:\d+|[\p{P}\p{S}]+)$/u.test(name)
    if (isName && !names.has(caseless(name))) names.set(caseless(name), name)
  }
  return [...names.values()].sort(new Intl.Collator('zh-CN').compare)
}

/**
 * Replaces the stored names by the imported ones. Names that the user removed stay out for as long as the
 * system's contacts have them.
 */
export function mergeContacts(
  stored: SystemContacts,
  imported: string[],
  now = new Date().toISOString(),
): SystemContacts {
  const removed = new Set(stored.removedNames.map(caseless))
  const known = new Set(imported.map(caseless))
  const names = imported.filter(name => !removed.has(caseless(name)))
  const isFirstImport = stored.importedAt === ''
  return {
    enabled: names.length > 0 && (isFirstImport || stored.enabled),
    names,
    removedNames: stored.removedNames.filter(name => known.has(caseless(name))),
    importedAt: names.length > 0 ? now : stored.importedAt,
  }
}

const caseless = (name: string) => name.toLocaleLowerCase()
