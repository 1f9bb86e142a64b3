import type { InsertTarget } from '../desktop-access'
import { pasteKeysOf } from './paste-keys'
import type { ApplicationWindow } from './windows'

export const UNKNOWN_TARGET: InsertTarget = {
  bundleId: 'unknown',
  processName: 'Unknown App',
  isEditable: false,
  isSecureField: false,
  selectionSupported: false,
  focusToken: 'unknown',
}

/**
 * An X server knows windows, not the fields in them. So every window counts as one that takes text, which is
 * safe: whether it did shows when the text is pasted. None counts as a password field, which is safe too: what
 * stands in one is never read, since programs don't offer it as a selection.
 */
export function describeTarget(window: ApplicationWindow, { wasPointedAt = false } = {}): InsertTarget {
  return {
    bundleId: window.names[0]!,
    processName: window.processName,
    isEditable: true,
    isSecureField: false,
    selectionSupported: !pasteKeysOf(window.names)?.isTerminal,
    focusToken: `${wasPointedAt ? 'pointed' : 'focused'}-${window.id}`,
  }
}

/** Null for "unknown" and the like, which stand for whatever has the focus. */
export function readFocusToken(token: string): { id: number; wasPointedAt: boolean } | null {
  const [, way, id] = /^(focused|pointed)-(\d+)$/.exec(token) ?? []
  return id ? { id: Number(id), wasPointedAt: way === 'pointed' } : null
}
