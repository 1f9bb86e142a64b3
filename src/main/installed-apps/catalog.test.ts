import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeDesktop } from '../base/testing/fake-desktop'
import { InstalledApps } from './catalog'

let folder: string
let desktop: ReturnType<typeof createFakeDesktop>
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'installed-apps-'))
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  vi.stubEnv('HOME', folder)
  desktop = createFakeDesktop()
  desktop.app.folders = folder
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

/** Stands in for a tool of another system. */
async function installTool(name: string, script: string): Promise<string> {
  const file = path.join(folder, name)
  await writeFile(file, `#!/bin/sh\n${script}\n`)
  await chmod(file, 0o700)
  return file
}

const dataUrl = (png: string) => `data:image/png;base64,${Buffer.from(png).toString('base64')}`

/** Prints these files, the first to whoever asks for what can be uninstalled, the second for the Start menu. */
async function installPowerShell(uninstallEntries: string | Buffer, shortcuts: string | Buffer) {
  await writeFile(path.join(folder, 'entries'), uninstallEntries)
  await writeFile(path.join(folder, 'shortcuts'), shortcuts)
  await installTool(
    'powershell.exe',
    `case "$3" in *Uninstall*) cat ${folder}/entries;; *) cat ${folder}/shortcuts;; esac`,
  )
}

test('macOS: applications where users keep them, each bundle once, in the order of their readings', async () => {
  const attributes = (name: string, id: string) =>
    `   kMDItemDisplayName = ${name}   kMDItemCFBundleIdentifier = ${id}`
  const lines = [
    `/Applications/Zed.app${attributes('"Zed.app",', '"dev.zed"')}`,
    `/Applications/微信.app${attributes('微信', 'com.wechat')}  `,
    `${folder}/Applications/Ärger Liste.app${attributes('(null)', 'org.list')}`,
    `/Applications/Zed.app/Contents/Helper.app${attributes('Helper', 'dev.zed.helper')}`,
    `/System/Applications/Zed copy.app${attributes('Zed copy', 'dev.zed')}`,
    `/Volumes/Backup/Old.app${attributes('Old', 'org.old')}`,
    `/Applications/Nameless.app${attributes('Nameless', '(null)')}`,
    '/Applications/readme.txt   kMDItemDisplayName = readme',
  ]
  await installTool('mdfind', `cat <<'END'\n${lines.join('\n')}\nEND`)
  const installed = await new InstalledApps(desktop, 'macos').loadInstalledApps()
  expect(installed.map(({ name, identifier }) => `${name}: ${identifier}`)).toEqual([
    '微信: com.wechat',
    'Ärger Liste: org.list',
    'Zed: dev.zed',
  ])
})

test('macOS: the helper program draws all icons wanted at once, the system those that it leaves out', async () => {
  const lines = ['One', 'Two'].map(
    name => `/Applications/${name}.app   kMDItemCFBundleIdentifier = "${name}"`,
  )
  await installTool('mdfind', `cat <<'END'\n${lines.join('\n')}\nEND`)
  const helper = await installTool(
    'icon-helper',
    `echo run >> ${folder}/runs
while IFS='	' read -r app icon edge; do
  case "$app" in *One*) printf "$edge" > "$icon"; printf 'OK\\t%s\\n' "$icon";; esac
done`,
  )
  vi.stubEnv('NUV_MAC_APP_ICON_HELPER', helper)
  desktop.images.iconOfFile = async (file: string) => Buffer.from(`system ${file}`)
  const ask = () => {
    const apps = new InstalledApps(desktop, 'macos')
    return Promise.all(['One', 'Two', 'One', 'Gone', ''].map(apps.resolveInstalledAppIcon))
  }

  const icons = [dataUrl('128'), dataUrl('system /Applications/Two.app'), dataUrl('128'), null, null]
  expect(await ask()).toEqual(icons)
  expect(await readFile(`${folder}/runs`, 'utf8')).toBe('run\n')

  // The next start finds on disk what was drawn, and does without a helper program that is gone.
  await rm(helper)
  expect(await ask()).toEqual(icons)
})

test('Windows: programs from the registry and the Start menu, each executable once', async () => {
  vi.stubEnv('ProgramFiles', 'C:\\Programs')
  const entries = [
    { name: 'Writer', displayIcon: '"C:\\Apps\\Writer.EXE",0', installLocation: '' },
    { name: 'Chat', displayIcon: 'C:\\Apps\\chat.ico', installLocation: '%ProgramFiles%\\Chat.exe' },
    { name: 'Driver', displayIcon: '%Unknown%\\driver.dll,3', installLocation: 'C:\\Driver' },
    { name: '', displayIcon: 'C:\\nameless.exe' },
    null,
  ]
  const shortcut = { name: 'Writer (shortcut)', path: 'c:\\apps\\writer.exe' }
  await installPowerShell(Buffer.from(JSON.stringify(entries), 'utf16le'), JSON.stringify(shortcut))
  const apps = new InstalledApps(desktop, 'windows')
  expect(await apps.loadInstalledApps()).toEqual([
    { id: 'chat.exe', identifier: 'chat.exe', name: 'Chat' },
    { id: 'writer.exe', identifier: 'writer.exe', name: 'Writer' },
  ])

  const iconOfFile = vi.fn(async () => null as Uint8Array | null)
  desktop.images.iconOfFile = iconOfFile
  expect(await apps.resolveInstalledAppIcon('Chat.exe')).toBeNull()
  iconOfFile.mockResolvedValue(Buffer.from('icon'))
  const both = await Promise.all(['CHAT.exe ', 'chat.exe'].map(apps.resolveInstalledAppIcon))
  expect(both).toEqual([dataUrl('icon'), dataUrl('icon')])
  expect(iconOfFile.mock.calls).toEqual(Array(2).fill(['C:\\Programs\\Chat.exe', 32]))
  expect((await apps.loadInstalledApps())[0]).toHaveProperty('iconDataUrl', dataUrl('icon'))
})

test('a tool that fails or prints nonsense gives no applications, and another system has none', async () => {
  await installTool('mdfind', 'exit 1')
  await installPowerShell('', 'Access denied')
  for (const platform of ['macos', 'windows', 'unknown'] as const) {
    const apps = new InstalledApps(desktop, platform)
    expect(await apps.loadInstalledApps()).toEqual([])
    expect(await apps.resolveInstalledAppIcon('chat.exe')).toBeNull()
  }
})
