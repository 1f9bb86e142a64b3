import { homedir } from 'node:os'
import path from 'node:path'
import type { CatalogEntry } from './catalog-entry'
import { runHelperProgram } from './helper-program'

const QUERY = [
  'kMDItemContentType == "com.apple.application-bundle"',
  ...['-attr', 'kMDItemDisplayName'],
  ...['-attr', 'kMDItemCFBundleIdentifier'],
]
const BUNDLE = /\.app$/i

/** Lists the applications that Spotlight finds in the folders where users look for them. */
export async function listMacApplications(): Promise<CatalogEntry[]> {
  const output = await runHelperProgram('mdfind', QUERY).catch(() => '')
  const folders = ['/Applications/', '/System/Applications/', `${homedir()}/Applications/`]
  const entries = new Map<string, CatalogEntry>()
  for (const line of output.split('\n')) {
    const found = parseSpotlightLine(line)
    if (!found?.bundleId || entries.has(found.bundleId)) continue
    const { appPath, bundleId, displayName } = found
    if (!folders.some(folder => appPath.startsWith(folder)) || isInsideBundle(appPath)) continue
    const name = displayName || path.posix.basename(appPath).replace(BUNDLE, '')
    entries.set(bundleId, { identifier: bundleId, name, path: appPath })
  }
  return [...entries.values()]
}

const isInsideBundle = (appPath: string) =>
  path.posix
    .dirname(appPath)
    .split('/')
    .some(folder => BUNDLE.test(folder))

interface SpotlightApplication {
  appPath: string
  displayName?: string
  bundleId?: string
}

/**
 * Parses a line of Spotlight's output: a path, then attributes as `name = value`, separated by several
 * blanks. `null` if the path is no application.
 */
export function parseSpotlightLine(line: string): SpotlightApplication | null {
  const [appPath = '', ...fields] = line.trimEnd().split(/\s{3,}/)
  if (!BUNDLE.test(appPath.trim())) return null
  const attributes = new Map(fields.filter(field => field.includes('=')).map(readAttribute))
  return {
    appPath: appPath.trim(),
    displayName: attributes.get('kMDItemDisplayName')?.replace(BUNDLE, ''),
    bundleId: attributes.get('kMDItemCFBundleIdentifier'),
  }
}

function readAttribute(field: string): [name: string, value: string | undefined] {
  const equals = field.indexOf('=')
  const value = field
    .slice(equals + 1)
    .trim()
    .replace(/,$/, '')
    .replace(/^"(.*)"$/, '$1')
    .trim()
  return [field.slice(0, equals).trim(), value === '(null)' ? undefined : value || undefined]
}
