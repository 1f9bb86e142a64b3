// What `npm run dev` does after every change.
import { spawnSync } from 'node:child_process'
import { watch } from 'node:fs'
import path from 'node:path'

const root = path.dirname(import.meta.dirname)

/** With errors that name the line that somebody wrote. */
export const FOR_DEVELOPERS = '--readable'

/** Builds what has changed, and tells the names of its parts; see the targets in `build.mjs`. */
export function followSources(isBuilt) {
  let building
  for (const folder of ['src', 'platform', 'build']) {
    watch(path.join(root, folder), { recursive: true }, () => {
      clearTimeout(building)
      building = setTimeout(build, 200)
    })
  }

  function build() {
    const script = path.join(root, 'scripts/build.mjs')
    // The build is quicker without the maps of its own packages.
    const options = { encoding: 'utf8', env: { ...process.env, NODE_OPTIONS: '' } }
    const { status, stdout, stderr } = spawnSync(
      process.execPath,
      [script, '--details', FOR_DEVELOPERS],
      options,
    )
    process.stdout.write(stdout + stderr)
    const parts = [...stdout.matchAll(/^ {2}(\w+) in /gm)].map(([, name]) => name)
    if (status === 0 && parts.length > 0) isBuilt(parts)
  }
}
