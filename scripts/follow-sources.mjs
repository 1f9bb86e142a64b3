// Rebuilds the application after every change of its sources, for `npm run dev`.
import { spawnSync } from 'node:child_process'
import { readdirSync, watch } from 'node:fs'
import path from 'node:path'

const root = path.dirname(import.meta.dirname)

/** Option of `build.mjs` for a build whose errors name the original source lines. */
export const READABLE_BUILD = '--readable'

/**
 * Watches the sources and rebuilds what has changed. Calls `isBuilt` with the names of the rebuilt parts,
 * which are the targets in `build.mjs`.
 */
export function followSources(isBuilt) {
  let building
  let watchers = []
  /** Parts that are built, but not reported yet because another part had an error. */
  const parts = new Set()
  watchFolders()

  function buildSoon() {
    clearTimeout(building)
    building = setTimeout(build, 200)
  }

  /**
   * Watches each folder by itself: when Node 20 watches a folder with its subfolders, it misses changes to
   * files that were replaced.
   */
  function watchFolders() {
    for (const watcher of watchers) watcher.close()
    watchers = ['src', 'platform', 'build'].flatMap(foldersIn).map(folder => watch(folder, buildSoon))
  }

  function build() {
    try {
      watchFolders()
    } catch {
      // A source folder was just deleted, so more changes are probably under way: build a moment later.
      return buildSoon()
    }
    const script = path.join(root, 'scripts/build.mjs')
    // Turns off the source maps of the build script itself (NODE_OPTIONS), which would slow it down.
    const options = { encoding: 'utf8', env: { ...process.env, NODE_OPTIONS: '' } }
    const { status, stdout, stderr } = spawnSync(
      process.execPath,
      [script, '--details', READABLE_BUILD],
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
