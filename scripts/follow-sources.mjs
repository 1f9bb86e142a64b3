// What `npm run dev` does after every change.
import { spawnSync } from 'node:child_process'
import { readdirSync, watch } from 'node:fs'
import path from 'node:path'

const root = path.dirname(import.meta.dirname)

/** With errors that name the line that somebody wrote. */
export const FOR_DEVELOPERS = '--readable'

/** Builds what has changed, and tells the names of its parts; see the targets in `build.mjs`. */
export function followSources(isBuilt) {
  let building
  let watchers = []
  /** Built, and not told yet: another part had an error. */
  const parts = new Set()
  watchFolders()

  function buildSoon() {
    clearTimeout(building)
    building = setTimeout(build, 200)
  }

  /** Each by itself: in a folder that it watches as a whole, Node 20 loses sight of files that were replaced. */
  function watchFolders() {
    for (const watcher of watchers) watcher.close()
    watchers = ['src', 'platform', 'build'].flatMap(foldersIn).map(folder => watch(folder, buildSoon))
  }

  function build() {
    try {
      watchFolders()
    } catch {
      // A folder went meanwhile: not everything has changed yet.
      return buildSoon()
    }
    const script = path.join(root, 'scripts/build.mjs')
    // The build is quicker without the maps of its own packages.
    const options = { encoding: 'utf8', env: { ...process.env, NODE_OPTIONS: '' } }
    const { status, stdout, stderr } = spawnSync(
      process.execPath,
      [script, '--details', FOR_DEVELOPERS],
      options,
    )
    process.stdout.write(stdout + stderr)
    for (const [, name] of stdout.matchAll(/^ {2}(\w+) in /gm)) parts.add(name)
    if (status !== 0 || parts.size === 0) return
    isBuilt([...parts])
    parts.clear()
  }
}

function foldersIn(name) {
  const folder = path.join(root, name)
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true })
  const inner = entries.filter(entry => entry.isDirectory())
  return [folder, ...inner.map(entry => path.join(entry.parentPath, entry.name))]
}
