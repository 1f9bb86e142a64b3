import { cp, mkdir, readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { NATIVE_PART } from '../database.mjs'
import { npm } from '../npm.mjs'
import { PACKAGES_OUTSIDE, PACKAGES_WITH_MODELS } from '../packages-outside.mjs'
import { licences } from './licences.mjs'
import { preparePackagedNode } from './packaged-node.mjs'

const OWN_PLACES = [
  ...['main', 'bridge', 'renderer', 'resources', 'backend'].map(name => `dist/${name}`),
  'scripts/local-backend.mjs',
]

/** Parts of packages that the application's folder leaves out, such as sources and alternative models. */
const UNUSED = [
  'better-sqlite3/deps',
  'better-sqlite3/build',
  '@usefulsensors/moonshine-js/dist/model/tiny',
  '@usefulsensors/moonshine-js/dist/ort-wasm-simd-threaded.jsep.wasm',
  'x11/website',
].map(name => path.join('node_modules', name))

/** Copies the last build into the folder, with all that it needs to run except programs of the system. */
export async function layOutApplication(root, folder) {
  const copy = place =>
    cp(path.join(root, place), path.join(folder, place), {
      recursive: true,
      filter: file => !UNUSED.includes(path.relative(root, file)) && !file.endsWith('.map'),
    })
  const { name, productName, version, type, main } = JSON.parse(
    await readFile(path.join(root, 'package.json'), 'utf8'),
  )
  const { node, database } = await preparePackagedNode(root)

  await mkdir(folder, { recursive: true })
  await writeFile(
    path.join(folder, 'package.json'),
    JSON.stringify({ name, productName, version, type, main, isInstalled: true }),
  )
  await writeFile(path.join(folder, 'licences.txt'), await licences(root, node))
  await cp(path.join(import.meta.dirname, 'start'), path.join(folder, 'start'))
  await cp(path.join(node, 'bin/node'), path.join(folder, 'node'))
  for (const place of [...OWN_PLACES, ...(await packagePlaces(root))]) await copy(place)
  await cp(database, path.join(folder, 'node_modules/better-sqlite3', NATIVE_PART))
}

/** Folders of the packages that the built programs load, and of the packages that those depend on. */
async function packagePlaces(root) {
  const names = [...PACKAGES_OUTSIDE, ...PACKAGES_WITH_MODELS]
  const selector = names.flatMap(name => [`[name="${name}"]`, `[name="${name}"] *`]).join(', ')
  const { stdout } = await npm(root, ['query', selector])
  return JSON.parse(stdout).map(({ location }) => location)
}
