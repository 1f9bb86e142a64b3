import { mkdir, readFile } from 'node:fs/promises'
import path from 'node:path'
import { buildDatabase, databaseWorks } from '../database.mjs'
import { npm } from '../npm.mjs'

/**
 * Version of Node that the package contains. Check for a newer one before each release, since old versions
 * have publicly known faults.
 */
const VERSION = '24.24.0'

/**
 * Installs the Node that users get, which may differ from the one running here, and the native part of the
 * database for it. Returns the folder of the one and the file of the other, cached for the next release.
 */
export async function preparePackagedNode(root) {
  const { version } = JSON.parse(
    await readFile(path.join(root, 'node_modules/better-sqlite3/package.json'), 'utf8'),
  )
  const cache = path.join(root, `node_modules/.cache/release/node-${VERSION}-database-${version}`)
  const name = `node-${process.platform}-${process.arch}`
  const node = path.join(cache, 'node_modules', name)
  const program = path.join(node, 'bin/node')
  const database = path.join(cache, 'database.node')

  if (!databaseWorks(root, program, database)) {
    console.log(`Building the database for Node ${VERSION}, which can take a minute or two`)
    await mkdir(cache, { recursive: true })
    await npm(cache, ['install', '--no-package-lock', '--ignore-scripts', `${name}@${VERSION}`])
    await buildDatabase(root, program, database)
    if (!databaseWorks(root, program, database))
      throw new Error(`The database doesn't work with Node ${VERSION}`)
  }
  return { node, database }
}
