import { execFile } from 'node:child_process'
import { cp, mkdir, symlink, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { promisify } from 'node:util'
import { MENU_ENTRIES } from '../menu-entries.mjs'
import { TO_START } from '../system-packages.mjs'
import { C_LIBRARY } from './c-library.mjs'

const run = promisify(execFile)
const files = path.join(import.meta.dirname, 'debian')

const DEPENDENCIES = [
  `libc6 (>= ${C_LIBRARY})`,
  'libstdc++6',
  // Ubuntu's `chromium-browser` brings one that can't read the folder of our data.
  'chromium | google-chrome-stable',
  ...Object.keys(TO_START),
]
const RECOMMENDATIONS = [
  'pipewire-pulse | pulseaudio',
  'fonts-noto-cjk',
  // What a Wayland desktop takes. Where there is an X server, nothing has to be added. The portal comes with each desktop:
  // to name one here brings all of GNOME to whoever has neither.
  'xwayland | xserver-xorg-core',
  // By it Plasma tells what is copied.
  'wl-clipboard | xserver-xorg-core',
]

/** Where the application lies in a folder that becomes a package. */
export const applicationIn = folder => path.join(folder, 'usr/lib/nuvra')

/** Adds to the application in this folder what a system wants to know of it. Gives the file of the package. */
export async function makeDebianPackage({ root, folder, target, version, description, maintainer }) {
  const share = path.join(folder, 'usr/share')
  await mkdir(path.join(folder, 'usr/bin'))
  await symlink('../lib/nuvra/start', path.join(folder, 'usr/bin/nuvra'))
  for (const entry of MENU_ENTRIES) await cp(path.join(files, entry), path.join(share, 'applications', entry))
  await cp(path.join(root, 'build/icon.png'), path.join(share, 'icons/hicolor/256x256/apps/nuvra.png'))
  await cp(path.join(applicationIn(folder), 'licences.txt'), path.join(share, 'doc/nuvra/copyright'))

  const { stdout: architecture } = await run('dpkg', ['--print-architecture'])
  const { stdout: size } = await run('du', ['--summarize', '--block-size=1K', folder])
  const control = {
    Package: 'nuvra',
    Version: version,
    Architecture: architecture.trim(),
    Maintainer: maintainer,
    'Installed-Size': parseInt(size, 10),
    Depends: DEPENDENCIES.join(', '),
    Recommends: RECOMMENDATIONS.join(', '),
    Section: 'utils',
    Priority: 'optional',
    Description: description,
  }
  await mkdir(path.join(folder, 'DEBIAN'))
  const lines = Object.entries(control).map(([name, value]) => `${name}: ${value}\n`)
  await writeFile(path.join(folder, 'DEBIAN/control'), lines.join(''))

  // Everybody may read and start what root installs, whatever the builder's own files allow.
  await run('chmod', ['--recursive', 'u=rwX,go=rX', folder])
  const file = path.join(target, `nuvra_${version}_${control.Architecture}.deb`)
  await run('dpkg-deb', ['--root-owner-group', '-Zzstd', '-z10', '--build', folder, file])
  return file
}
