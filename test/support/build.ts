import { spawnSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'

/** Runs once, before the first scenario: they all start the programs in `dist`, several at a time. */
export default function build(): void {
  const script = fileURLToPath(new URL('../../scripts/build.mjs', import.meta.url))
  const { status } = spawnSync(process.execPath, [script], { stdio: 'inherit' })
  if (status !== 0) throw new Error('The application could not be built')
}
