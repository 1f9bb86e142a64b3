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
 * Describes a window into which text can be inserted. An X server knows windows, but not the fields in them.
 * So every window counts as one that takes text, which is safe: pasting shows whether it does. None counts as
 * a password field, which is safe, too: programs don't offer the contents of such a field as a selection, so
 * they are never read.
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

/** The window that a focus token names; `null` for tokens like "unknown", which mean the focused window. */
export function readFocusToken(token: string): { id: number; wasPointedAt: boolean } | null {
  const [, way, id] = /^(focused|pointed)-(\d+)$/.exec(token) ?? []
  return id ? { id: Number(id), wasPointedAt: way === 'pointed' } : null
}
