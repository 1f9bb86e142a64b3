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
  // Not `chromium-browser`: Ubuntu's package of that name installs a Chromium that can't read the
  // application's data folder.
  'chromium | google-chrome-stable',
  ...Object.keys(TO_START),
]
const RECOMMENDATIONS = [
  'pipewire-pulse | pulseaudio',
  'fonts-noto-cjk',
  // Xwayland is needed on Wayland desktops only; a system with an X server already satisfies the alternative.
  // The desktop portal isn't listed, since each desktop brings its own: naming one would install all of GNOME
  // on systems without a portal.
  'xwayland | xserver-xorg-core',
  // On Plasma with Wayland, the application reads the clipboard through `wl-clipboard`.
  'wl-clipboard | xserver-xorg-core',
]

/** Where the application lies in a folder that becomes a package. */
export const applicationIn = folder => path.join(folder, 'usr/lib/nuvra')

/**
 * Adds the menu entries, icon and control file to a folder that contains the application, and packs it.
 * Returns the path of the package.
 */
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

  // Lets every user read the files and run the programs, whatever permissions they have on the build machine.
  await run('chmod', ['--recursive', 'u=rwX,go=rX', folder])
  const file = path.join(target, `nuvra_${version}_${control.Architecture}.deb`)
  await run('dpkg-deb', ['--root-owner-group', '-Zzstd', '-z10', '--build', folder, file])
  return file
}
