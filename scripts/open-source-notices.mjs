// Lists the packages that come with the application, with their versions and licences, for the open-source
// notices that users can read.
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import path from 'node:path'

/** Packages that the notices list as those of the runtime program. The application uses them, too. */
const RUNTIME_PACKAGES = ['async-mutex', 'ws', 'x11', 'zod'].map(name => `node_modules/${name}`)

const ARCHITECTURES = { x64: 'x86_64', arm64: 'aarch64' }
const SYSTEMS = {
  linux: ['Linux', 'unknown-linux-gnu'],
  darwin: ['macOS', 'apple-darwin'],
  win32: ['Windows', 'pc-windows-msvc'],
}

/** The folders of the packages that the application uses. */
export async function shippedPackages(root) {
  const { packages: locked } = JSON.parse(await readFile(path.join(root, 'package-lock.json'), 'utf8'))
  return Object.keys(locked).filter(place => {
    const { dev, devOptional } = locked[place]
    // Leaves out packages for other systems, which aren't installed here.
    return place && !dev && !devOptional && existsSync(path.join(root, place))
  })
}

/**
 * Returns the content of the dialog for open-source notices, in which each version of a package is named
 * once.
 */
export async function openSourceNotices(root) {
  const readJson = async file => JSON.parse(await readFile(path.join(root, file), 'utf8'))
  const shipped = await shippedPackages(root)

  const section = async (id, title, summary, places) => {
    const manifests = await Promise.all(places.map(place => readJson(`${place}/package.json`)))
    const packages = manifests.map(({ name, version, license, licenses }) => ({
      name,
      version,
      // Older packages name their licences in a list (`licenses`).
      license: license ?? licenses.map(({ type }) => type).join(' OR '),
    }))
    const unique = new Map(packages.map(one => [`${one.name} ${one.version}`, one]))
    return { id, title, summary, packages: [...unique.values()] }
  }
  const isOfRuntime = place => RUNTIME_PACKAGES.includes(place)
  const sections = await Promise.all([
    section(
      'desktop',
      '桌面应用依赖',
      'What only the application uses.',
      shipped.filter(place => !isOfRuntime(place)),
    ),
    section('runtime', '原生运行时依赖', 'What the runtime program uses.', shipped.filter(isOfRuntime)),
  ])

  const [desktop, runtime] = sections.map(({ packages }) => packages)
  const [system, triple] = SYSTEMS[process.platform]
  return {
    generatedAt: new Date().toISOString(),
    targetTriple: `${ARCHITECTURES[process.arch]}-${triple}`,
    targetLabel: `${system} ${process.arch}`,
    counts: {
      desktopPackages: desktop.length,
      runtimePackages: runtime.length,
      totalPackages: desktop.length + runtime.length,
      totalLicenseExpressions: new Set([...desktop, ...runtime].map(({ license }) => license)).size,
    },
    sections,
  }
}
