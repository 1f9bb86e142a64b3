const FULL = new Set(['ENOSPC', 'EDQUOT', 'SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE'])
const PROTECTED = new Set(['EACCES', 'EPERM', 'EROFS', 'SQLITE_READONLY'])

/** Null when the disk is not to blame. */
export function diskFailure(error: unknown): 'full' | 'protected' | null {
  const code = String((error as { code?: unknown } | null)?.code)
  if (FULL.has(code)) return 'full'
  return PROTECTED.has(code) ? 'protected' : null
}
