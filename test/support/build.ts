import { spawnSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'

/** Builds the application once, before several scenarios at a time start the programs in `dist`. */
export default function build(): void {
  const script = fileURLToPath(new URL('../../scripts/build.mjs', import.meta.url))
  const { status } = spawnSync(process.execPath, [script], { stdio: 'inherit' })
  if (status !== 0) throw new Error('The application could not be built')
}
