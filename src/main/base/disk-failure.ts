// SQLITE_IOERR_SHMSIZE means that the disk has no room for the shared-memory file beside the database.
const FULL = new Set(['ENOSPC', 'EDQUOT', 'SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE'])
const PROTECTED = new Set(['EACCES', 'EPERM', 'EROFS', 'SQLITE_READONLY'])

/**
 * Tells whether an error came from a full disk, or from a disk, folder or file that is protected; `null` for
 * all other errors.
 */
export function diskFailure(error: unknown): 'full' | 'protected' | null {
  const code = String((error as { code?: unknown } | null)?.code)
  if (FULL.has(code)) return 'full'
  return PROTECTED.has(code) ? 'protected' : null
}
