import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { browserCommands } from './default-browser'

const folder = mkdtempSync(path.join(tmpdir(), 'default-browser-'))

beforeAll(() => {
  mkdirSync(path.join(folder, 'applications'))
  const settings = path.join(folder, 'xdg-settings')
  // Simulates KDE when HTML files open in an editor: it names this editor as the default browser.
  writeFileSync(settings, '#!/bin/sh\n[ "$3" = https ] && echo browser.desktop || echo editor.desktop\n')
  chmodSync(settings, 0o755)
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  vi.stubEnv('XDG_DATA_HOME', folder)
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

function install(command: string, more = ''): void {
  const menu = '[Desktop Action new-window]\nExec=other %U\n'
  const entry = `[Desktop Entry]\nType=Application\nExec=${command}\n${more}\n${menu}`
  writeFileSync(path.join(folder, 'applications/browser.desktop'), entry)
}

const ADDRESSES = ['https://a.example/?q=firefox%20$(id)', 'https://b.example/']
const [A, B] = ADDRESSES

test.each([
  ['chromium --incognito %U', ['chromium', '--incognito', A, B]],
  [String.raw`"/opt/my \\$browser 100%%/chrome" %U`, ['/opt/my $browser 100%/chrome', A, B]],
  [
    '/usr/lib/firefox-esr/firefox-esr %u',
    ['/usr/lib/firefox-esr/firefox-esr', '--new-tab', A, '--new-tab', B],
  ],
  [
    'env HINT=firefox_firefox.desktop /snap/bin/firefox %u',
    ['env', 'HINT=firefox_firefox.desktop', '/snap/bin/firefox', '--new-tab', A, '--new-tab', B],
  ],
  [
    'flatpak run --file-forwarding org.chromium.Chromium @@u %U @@',
    ['flatpak', 'run', '--file-forwarding', 'org.chromium.Chromium', '@@u', A, B, '@@'],
  ],
])('one command opens all addresses, each as an argument of its own: %s', async (line, command) => {
  install(line)
  expect(await browserCommands(ADDRESSES)).toEqual([command])
})

test('the browser that was chosen in Xfce is found', async () => {
  rmSync(path.join(folder, 'applications/browser.desktop'), { force: true })
  mkdirSync(path.join(folder, 'xfce4/helpers'), { recursive: true })
  const helper = '[Desktop Entry]\nX-XFCE-Binaries=firefox;mozilla-firefox;\n'
  writeFileSync(path.join(folder, 'xfce4/helpers/browser.desktop'), helper)
  expect(await browserCommands(ADDRESSES)).toEqual([['firefox', '--new-tab', A, '--new-tab', B]])
})

test.each([
  ['a browser takes one at a time', 'qutebrowser --untrusted-args %u', ADDRESSES],
  ['each is to open in a private window', 'firefox --private-window %u', ADDRESSES],
  ['a running Chromium would drop the last of them', 'chromium --incognito %U', longAddresses()],
])('the browser is started once for each address when %s', async (_, line, addresses) => {
  install(line)
  const [program, option] = line.split(' ')
  expect(await browserCommands(addresses)).toEqual(addresses.map(address => [program, option, address]))
})

function longAddresses(): string[] {
  const question = encodeURIComponent('中'.repeat(2000))
  return ADDRESSES.map(address => address + question)
}

test.each([
  ['sh -c "browser %u"'],
  [`sh -c 'browser "$1"' browser %u`],
  ['browser'],
  ['browser %f'],
  ['lynx %u', 'Terminal=true'],
])('there is no command for a browser whose desktop entry is not understood: %s', async (line, more = '') => {
  install(line, more)
  expect(await browserCommands(ADDRESSES)).toEqual([])
})
