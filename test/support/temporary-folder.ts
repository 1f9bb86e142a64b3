import { chmodSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'

/**
 * Creates a common folder for the temporary files of the unit tests, and deletes it at the end. This also
 * removes files that a program writes after its test has cleaned up.
 */
export default function setUp(): () => void {
  const folder = mkdtempSync(path.join(tmpdir(), 'nuvra-tests-'))
  // Readable for other users, since a test can run a program as another user.
  chmodSync(folder, 0o755)
  process.env.TMPDIR = folder
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
