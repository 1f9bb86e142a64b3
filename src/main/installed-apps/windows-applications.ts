import path from 'node:path'
import { z } from 'zod'
import type { CatalogEntry } from './catalog-entry'
import { runHelperProgram } from './helper-program'

const uninstallEntrySchema = z.object({
  name: z.string().min(1),
  displayIcon: z.string().catch(''),
  installLocation: z.string().catch(''),
})
const shortcutSchema = z.object({ name: z.string().min(1), path: z.string() })

/** Lists the programs that can be uninstalled and those in the Start menu, each executable's name once. */
export async function listWindowsApplications(): Promise<CatalogEntry[]> {
  const [installed, shortcuts] = await Promise.all([readUninstallEntries(), readStartMenuShortcuts()])
  const candidates = [
    ...installed.map(({ name, displayIcon, installLocation }) => ({
      name,
      file: executablePath(displayIcon) ?? executablePath(installLocation),
    })),
    ...shortcuts.map(shortcut => ({ name: shortcut.name, file: executablePath(shortcut.path) })),
  ]
  const entries = new Map<string, CatalogEntry>()
  for (const { name, file } of candidates) {
    if (!file) continue
    const identifier = path.win32.basename(file).toLowerCase()
    if (!entries.has(identifier)) entries.set(identifier, { identifier, name, path: file })
  }
  return [...entries.values()]
}

/**
 * Returns the path of the executable file in a text from the registry or a shortcut, without the index of an
 * icon.
 */
function executablePath(text: string): string | undefined {
  const expanded = text.trim().replace(/%([^%]+)%/g, (whole, name) => process.env[name] ?? whole)
  const quoted = /^"([^"]*\.exe)"\s*(?:,.*)?$/i.exec(expanded)
  const [, found] = quoted ?? /^(.*?\.exe)/i.exec(expanded) ?? []
  return found?.trim().replace(/^"|"$/g, '')
}

// Makes Windows PowerShell print UTF-8: the code page of the console lacks most of the world's letters. The
// scripts contain no double quotes, because those don't survive the command line.
const IN_UTF8 = '[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false'

// Reads only the needed values of each program's registry entry, because some entries have other values that
// can't be read.
const UNINSTALL_SCRIPT = `${IN_UTF8}
$keys = 'HKLM:\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall',
  'HKCU:\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall',
  'HKLM:\\SOFTWARE\\WOW6432Node\\Microsoft\\Windows\\CurrentVersion\\Uninstall'
$found = foreach ($key in $keys) {
  if (-not (Test-Path $key)) { continue }
  foreach ($entry in Get-ChildItem $key -ErrorAction SilentlyContinue) {
    try {
      if (-not $entry.GetValue('DisplayName')) { continue }
      [pscustomobject]@{
        name = [string]$entry.GetValue('DisplayName')
        displayIcon = [string]$entry.GetValue('DisplayIcon')
        installLocation = [string]$entry.GetValue('InstallLocation')
      }
    } catch {}
  }
}
ConvertTo-Json -Compress -InputObject @($found)`

const START_MENU_SCRIPT = `${IN_UTF8}
$shell = New-Object -ComObject WScript.Shell
$found = foreach ($folder in $env:ProgramData, $env:AppData) {
  $programs = Join-Path $folder 'Microsoft\\Windows\\Start Menu\\Programs'
  if (-not (Test-Path -LiteralPath $programs)) { continue }
  foreach ($file in Get-ChildItem -LiteralPath $programs -Recurse -Filter *.lnk -ErrorAction SilentlyContinue) {
    try {
      $target = $shell.CreateShortcut($file.FullName).TargetPath
      if ($target -like '*.exe') { [pscustomobject]@{ name = $file.BaseName; path = $target } }
    } catch {}
  }
}
ConvertTo-Json -Compress -InputObject @($found)`

const readUninstallEntries = () => readList(UNINSTALL_SCRIPT, uninstallEntrySchema)
const readStartMenuShortcuts = () => readList(START_MENU_SCRIPT, shortcutSchema)

/**
 * Runs a script and returns the list that it prints. A single item without a list around it counts as a list,
 * and no output as an empty one, since PowerShell may print them so.
 */
async function readList<Item>(script: string, schema: z.ZodType<Item>): Promise<Item[]> {
  try {
    const output = await runHelperProgram('powershell.exe', ['-NoProfile', '-Command', script])
    const items: unknown[] = [JSON.parse(output.trim())].flat()
    return items.flatMap(item => schema.safeParse(item).data ?? [])
  } catch {
    return []
  }
}
