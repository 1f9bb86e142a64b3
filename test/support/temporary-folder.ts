import { chmodSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'

/** What a program under test writes after its test has cleaned up goes with this folder. */
export default function setUp(): () => void {
  const folder = mkdtempSync(path.join(tmpdir(), 'nuvra-tests-'))
  // Open to other users as the system's own, since some tests become one.
  chmodSync(folder, 0o755)
  process.env.TMPDIR = folder
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
