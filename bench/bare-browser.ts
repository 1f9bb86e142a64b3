import type { ChildProcess } from 'node:child_process'
import path from 'node:path'
import type { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'

const PAGE = `data:text/html,<body style="font: 40px sans-serif">${'All is well. '.repeat(99)}`

export const bareBrowserFolder = (desktop: VirtualDesktop) => path.join(desktop.folder, 'bare-browser')

/** Opens one Chromium window with a text. No application based on Chromium can cost less. */
export function launchBareBrowser(desktop: VirtualDesktop): ChildProcess {
  return desktop.launch('chromium', [
    `--user-data-dir=${bareBrowserFolder(desktop)}`,
    '--no-first-run',
    '--password-store=basic',
    // As root, Chromium starts only without its sandbox.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    '--remote-debugging-port=0',
    '--window-position=100,50',
    '--window-size=1000,700',
    `--app=${PAGE}`,
  ])
}
